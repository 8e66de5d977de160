/** The images of a series one above the other, seen from the side. The lesion lies on some of them. */
import { Head } from './axial-slice.tsx'
import styles from './drawings.module.css'

const SPACING = 22
/** Of a slice, from its middle. */
const REACH = 58
/** As seen from the side. */
const FLAT = 0.25
/** How far the lesion reaches on each, from top to bottom. */
export const LEVELS = [0, 13, 21, 25, 20, 12, 0] as const
export const FIRST = 1
export const LAST = 5
const CENTRE_X = 103

export const levelOf = (level: number) => ({ cx: CENTRE_X, cy: 34 + level * SPACING, rx: REACH, ry: REACH * FLAT })
export const lesionOf = (level: number) => ({ cx: CENTRE_X - 14, cy: levelOf(level).cy, rx: LEVELS[level]!, ry: LEVELS[level]! * FLAT * 1.35 })

export function SliceStack() {
  return LEVELS.map((reach, level) => (
    <g key={level}>
      <g transform={`translate(${CENTRE_X} ${levelOf(level).cy}) scale(${REACH / 86} ${(REACH * FLAT) / 97}) translate(-100 -100)`}>
        <Head />
      </g>
      {reach > 0 && <ellipse className={styles.lesion} {...lesionOf(level)} />}
    </g>
  )).toReversed()
}
