import styles from './histogram-section.module.css'
import type { Histogram } from './histogram.ts'

const WIDTH = 220
const HEIGHT = 80
const LEFT = 1
const TOP = 8
const BASE = 58
const PLOT = WIDTH - 2 * LEFT
const GAP = 0.6

export function HistogramChart({ histogram: { bins, min, max, mean }, label }: { readonly histogram: Histogram; readonly label: string }) {
  const most = Math.max(...bins)
  const slot = PLOT / bins.length
  const meanX = LEFT + (max > min ? (mean - min) / (max - min) : 0.5) * PLOT
  return (
    <svg role="img" aria-label={label} className={styles.chart} width={WIDTH} height={HEIGHT} viewBox={`0 0 ${WIDTH} ${HEIGHT}`}>
      {bins.map((count, bin) => {
        const height = (count / most) * (BASE - TOP)
        return <rect key={bin} x={LEFT + bin * slot} y={BASE - height} width={Math.max(0.5, slot - GAP)} height={height} />
      })}
      <path className={styles.base} d={`M${LEFT} ${BASE}h${PLOT}`} />
      <path className={styles.mean} d={`M${meanX} ${TOP}V${BASE}`} />
    </svg>
  )
}
