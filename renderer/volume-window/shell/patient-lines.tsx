import { createContext, use } from 'react'
import styles from './patient-lines.module.css'

/** What the images of the window say about the patient: nothing, unless the user wants his name on images. */
export const PatientLinesContext = createContext<readonly string[]>([])

/** Belongs into each view. It is no part of saved pictures, which leave the house without a name. */
export function PatientLines() {
  const lines = use(PatientLinesContext)
  return lines.length > 0 && (
    <div className={styles.lines} data-on-image>
      {lines.map((line) => <p key={line}>{line}</p>)}
    </div>
  )
}
