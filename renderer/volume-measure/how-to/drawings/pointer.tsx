import styles from './drawings.module.css'
import { Moving, type Moves } from './moving.tsx'

type PointerProps = { readonly moves: Moves; readonly path?: string }

/** The ring that stands for the mouse. */
export function Pointer({ moves, path }: PointerProps) {
  return (
    <Moving moves={moves} path={path}>
      <circle className={styles.pointer} r={6} />
    </Moving>
  )
}
