import type { Change } from '../../workers/lesions/drawing/spans.ts'

export type OutlineMode = 'pen' | 'brush' | 'edgeSnap'

/** What the left mouse button draws while the lesion tool is chosen. */
export type Hand = {
  /** An outline in the chosen mode, or one of the two diameters. */
  readonly draws: 'outline' | 'a' | 'b'
  readonly mode: OutlineMode
  /** Whether pen and brush add to the outline or take from it. While Ctrl is held, they always take. */
  readonly pen: Change
  readonly brush: Change
  readonly brushMm: number
}

/** The limits and the step of the brush's diameter, in mm. */
export const BRUSH_SIZE_MIN_MM = 1
export const BRUSH_SIZE_MAX_MM = 40
export const BRUSH_SIZE_STEP_MM = 1

export const FIRST_HAND: Hand = { draws: 'outline', mode: 'pen', pen: 'add', brush: 'add', brushMm: 6 }

export function changedHand(before: Hand, change: Partial<Hand>): Hand {
  const hand = { ...before, ...change }
  return { ...hand, brushMm: Math.min(BRUSH_SIZE_MAX_MM, Math.max(BRUSH_SIZE_MIN_MM, hand.brushMm)) }
}
