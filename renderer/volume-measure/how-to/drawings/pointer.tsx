import styles from './drawings.module.css'
import { Moving, type Moves } from './moving.tsx'

type PointerProps = {
  readonly moves: Moves
  readonly path?: string
  /** The times at which the mouse button is down. */
  readonly pressed: Moves['opacity']
}

/** The mouse pointer. A ring around its tip shows that the button is down. */
export function Pointer({ moves, path, pressed }: PointerProps) {
  return (
    <Moving moves={moves} path={path}>
      <g className={styles.glyph}>
        {pressed && (
          <Moving moves={{ opacity: pressed }}>
            <circle className={styles.ring} r={6} />
          </Moving>
        )}
        <path className={styles.arrow} d="M0 0V17L4.1 13.3L6.9 19.5L9.9 18.2L7.1 12.1H12.4Z" />
      </g>
    </Moving>
  )
}
