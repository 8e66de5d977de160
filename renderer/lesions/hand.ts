import type { Change } from '../../workers/lesions/drawing/spans.ts'

export type OutlineMode = 'pen' | 'brush' | 'edgeSnap'

/** What the left button draws with while the cell's tool is the one for lesions. */
export type Hand = {
  /** An outline in the chosen mode, or one of the two lines. */
  readonly draws: 'outline' | 'a' | 'b'
  readonly mode: OutlineMode
  /** With Ctrl held, each does the opposite of adding. */
  readonly pen: Change
  readonly brush: Change
  readonly brushMm: number
}

/** Diameter of the brush in mm. */
export const BRUSH_SIZE_MIN_MM = 1
export const BRUSH_SIZE_MAX_MM = 40
export const BRUSH_SIZE_STEP_MM = 1

export const FIRST_HAND: Hand = { draws: 'outline', mode: 'pen', pen: 'add', brush: 'add', brushMm: 6 }

export function changedHand(before: Hand, change: Partial<Hand>): Hand {
  const hand = { ...before, ...change }
  return { ...hand, brushMm: Math.min(BRUSH_SIZE_MAX_MM, Math.max(BRUSH_SIZE_MIN_MM, hand.brushMm)) }
}
