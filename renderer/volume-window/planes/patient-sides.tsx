import type { patientSides } from '#shared/geometry/body-planes.ts'
import { inPicture } from '../picture/views-picture.ts'
import styles from './patient-sides.module.css'

/**
 * Letters at the edges of a view that say which side of the patient lies there. Where a view has something else at its
 * edge, `--side-right` and `--side-top` move the letters away from it.
 */
export function PatientSides({ sides }: { readonly sides: Partial<ReturnType<typeof patientSides>> | null | undefined }) {
  return Object.entries(sides ?? {}).map(([edge, letters]) => (
    <span key={edge} data-edge={edge} className={styles.side} {...inPicture}>
      {letters}
    </span>
  ))
}
