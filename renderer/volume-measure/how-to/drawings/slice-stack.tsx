/** Draws the images of a series above each other, seen from the side. The lesion lies on some of them. */
import { Head } from './axial-slice.tsx'
import styles from './drawings.module.css'

const SPACING = 26
/** The distance from the middle of a slice to its edge. */
const REACH = 58
/** The height of a slice as a share of its width, since it is seen from the side. */
const FLAT = 0.25
/** The radius of the lesion on each slice, from top to bottom. */
export const LEVELS = [0, 15, 24, 24, 14, 0] as const
export const FIRST = 1
export const LAST = 4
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
