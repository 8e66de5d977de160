import type { patientSides } from '#shared/geometry/body-planes.ts'
import { inPicture } from '../picture/views-picture.ts'
import styles from './patient-sides.module.css'

/**
 * To which side of the patient each edge of a view lies. A view that has something else there moves them away from it
 * with `--side-right` and `--side-top`.
 */
export function PatientSides({ sides }: { readonly sides: Partial<ReturnType<typeof patientSides>> | null | undefined }) {
  return Object.entries(sides ?? {}).map(([edge, letters]) => (
    <span key={edge} data-edge={edge} className={styles.side} {...inPicture}>
      {letters}
    </span>
  ))
}
