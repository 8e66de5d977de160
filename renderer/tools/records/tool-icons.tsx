/** For measurements that the icon set has no picture of; they take the same properties as its icons. */
import { createLucideIcon } from 'lucide-react'

/** Two lines that meet, and the angle between them. */
export const AngleIcon = createLucideIcon('angle', [
  ['path', { d: 'M20 5 4 19h17', key: 'lines' }],
  ['path', { d: 'M11 12.9a8 8 0 0 1 2.6 6.1', key: 'arc' }],
])

/** Two lines that hardly lean, and the angle between them. */
export const CobbIcon = createLucideIcon('cobb', [
  ['path', { d: 'M3 8 21 4', key: 'upper' }],
  ['path', { d: 'M3 16l18 4', key: 'lower' }],
  ['path', { d: 'M16 5.2a15 15 0 0 1 0 13.6', key: 'arc' }],
])
