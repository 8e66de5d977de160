/** The brightest points of a CT in grey, from soft tissue to metal: what shines in a vessel is far below dense bone. */
import type { Look } from '../../../workers/volume3d/messages.ts'

const GREYS = [[-3024, 0], [0, 0], [300, 0.34], [1000, 0.68], [2500, 1], [3071, 1]] as const

export const CT_MIP_LOOK: Look = {
  opacity: [[-3024, 1], [3071, 1]],
  colours: GREYS.map(([value, grey]) => [value, grey, grey, grey]),
  light: null,
}
