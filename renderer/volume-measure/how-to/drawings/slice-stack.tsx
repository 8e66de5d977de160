/** The images of a series one above the other, seen from the side. The lesion lies on some of them. */
import styles from './drawings.module.css'

const SPACING = 22
const FLAT = 0.25
/** How far the lesion reaches on each, from top to bottom. */
export const LEVELS = [0, 15, 24, 28, 23, 14, 0] as const
export const FIRST = 1
export const LAST = 5
const CENTRE_X = 103

export const levelOf = (level: number) => ({ cx: CENTRE_X, cy: 34 + level * SPACING, rx: 58, ry: 58 * FLAT })
export const lesionOf = (level: number) => ({ cx: CENTRE_X - 8, cy: levelOf(level).cy, rx: LEVELS[level]!, ry: LEVELS[level]! * FLAT * 1.35 })

export function SliceStack() {
  return LEVELS.map((reach, level) => (
    <g key={level}>
      <ellipse className={styles.level} {...levelOf(level)} />
      {reach > 0 && <ellipse className={styles.lesion} {...lesionOf(level)} />}
    </g>
  )).toReversed()
}
