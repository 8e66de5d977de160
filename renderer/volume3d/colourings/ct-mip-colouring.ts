/**
 * Shows the brightest points of a CT in greys that reach from soft tissue to metal. Contrast medium in a vessel is far
 * darker than dense bone and needs greys of its own.
 */
import type { Colouring } from '../../../workers/volume3d/messages.ts'

const GREYS = [[-3024, 0], [0, 0], [300, 0.34], [1000, 0.68], [2500, 1], [3071, 1]] as const

export const CT_MIP_COLOURING: Colouring = {
  opacity: [[-3024, 1], [3071, 1]],
  colours: GREYS.map(([value, grey]) => [value, grey, grey, grey]),
  light: null,
}
