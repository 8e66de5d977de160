/** A round brush that paints along the border of the lesion. Then it erases, and a hole opens for a while. */
import { borderPath, lesionEllipsePath, lesionPoint } from './axial-slice.tsx'
import styles from './drawings.module.css'
import { Moving, type Moves } from './moving.tsx'

/** The brush reaches from the inside over the border. */
const INSET = 8
/** The angle at which the brush stays for a moment. */
const HOLE_AT = 0.82 * 2 * Math.PI

const ADDS: Moves['opacity'] = [[0.1, 0], [0.12, 1], [0.48, 1], [0.52, 0]]
export const ERASES: Moves['opacity'] = [[0.48, 0], [0.52, 1], [0.86, 1], [1, 0]]

export function Brush() {
  return (
    <>
      <g className={styles.red}>
        <Moving moves={{ opacity: [[0.12, 0], [0.48, 0.5]] }}>
          <path className={styles.paint} d={lesionEllipsePath} />
        </Moving>
        <Moving moves={{ opacity: [[0.12, 0], [0.12, 1], [0.98, 1], [1, 0]], drawn: [[0.12, 0], [0.48, 0.65], [0.55, 0.65], [1, 0]] }}>
          <path className={styles.line} style={{ strokeWidth: 8 }} pathLength={1} d={lesionEllipsePath} />
        </Moving>
      </g>
      <g transform={`translate(${lesionPoint(HOLE_AT, INSET).join(' ')})`}>
        <Moving moves={{ size: [[0.52, 0], [0.62, 1], [0.77, 1], [0.88, 0]] }}>
          <circle className={styles.lesion} r={8} />
        </Moving>
      </g>
      <Moving path={`${borderPath(0, 2 * Math.PI, INSET)}Z`} moves={{ along: [[0.12, 0], [0.48, 0.65], [0.6, 0.82], [0.8, 0.82], [1, 1]] }}>
        {([['M-5 0H5M0 -5V5', ADDS], ['M-5 0H5', ERASES]] as const).map(([sign, opacity]) => (
          <Moving key={sign} moves={{ opacity }}>
            <circle className={styles.brush} r={11} />
            <path className={styles.sign} d={sign} />
          </Moving>
        ))}
      </Moving>
    </>
  )
}
