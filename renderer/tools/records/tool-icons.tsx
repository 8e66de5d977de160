/** Icons that the icon set lacks. They take the same properties as those of the set. */
import { createLucideIcon } from 'lucide-react'

/** Shows two lines that meet, and the angle between them. */
export const AngleIcon = createLucideIcon('angle', [
  ['path', { d: 'M20 5 4 19h17', key: 'lines' }],
  ['path', { d: 'M11 12.9a8 8 0 0 1 2.6 6.1', key: 'arc' }],
])

/** Shows two lines that lie far apart and hardly lean, with the angle between them. */
export const CobbIcon = createLucideIcon('cobb', [
  ['path', { d: 'M3 8 21 4', key: 'upper' }],
  ['path', { d: 'M3 16l18 4', key: 'lower' }],
  ['path', { d: 'M16 5.2a15 15 0 0 1 0 13.6', key: 'arc' }],
])

/** Reads "90°", since an arrow would not say how far the image is rotated. */
export const QuarterTurnIcon = createLucideIcon('quarter-turn', [
  ['path', { d: 'M8.5 10.5a3.2 3.2 0 1 1 0-.01c0 3.6-1 6.2-4 7.5', key: 'nine' }],
  ['ellipse', { cx: 14.3, cy: 12.6, rx: 3, ry: 5.4, key: 'zero' }],
  ['circle', { cx: 20.7, cy: 6.6, r: 1.6, key: 'degree' }],
])
