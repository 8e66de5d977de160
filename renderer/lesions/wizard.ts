/**
 * The state of the semi-automatic method for one lesion. It is kept with the lesion, also while the panel shows
 * something else.
 */

import type { Hand } from './hand.ts'

/** 1: seed, 2: range of values, 3: box, 4: growing, 5: correction. */
export type WizardStep = 1 | 2 | 3 | 4 | 5

export type Bounds = { readonly min: number; readonly max: number }

/** A box in pixels of the image. The user may have drawn it in any direction, so x0 may be larger than x1. */
export type Box = { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number }

/** The point from which the lesion grows, in pixels of the image with the SOP Instance UID `image`. */
export type Seed = { readonly image: string; readonly x: number; readonly y: number; readonly value: number | null }

/** What decides how a lesion grows, and the sliders with which the range was chosen. */
export type GrowthSettings = Pick<Wizard, 'seed' | 'range' | 'bounds' | 'box'>
export type Growth = GrowthSettings & Pick<Wizard, 'grownSlices'>

export type WizardError =
  | 'loadFailed' | 'noGreys' | 'noPixelSpacing' | 'noSliceSpacing' | 'tooMuchMemory' | 'seedOutsideBox' | 'seedOutOfRange'
  | 'seedInOtherLesion' | 'leaked' | 'nothingFound' | 'needSeed' | 'cancelled'

export type CorrectionNote = 'keepLargestDone' | 'keepLargestNone' | 'keepLargestChanged' | 'smoothDone' | 'smoothMax' | 'smoothNone'

export type Wizard = {
  /** The last step that the user can open at the moment. */
  readonly step: WizardStep
  /** True if the result has been saved and nothing has changed since. */
  readonly isChecked: boolean
  readonly seed: Seed | null
  /**
   * The range of values that belong to the lesion. `low` may be above `high`, since the user can move the sliders past
   * each other.
   */
  readonly range: { readonly low: number; readonly high: number } | null
  /** The ends of the sliders for the range. They move outwards when the user needs more room, at most as far as `widest`. */
  readonly bounds: Bounds
  readonly widest: Bounds
  readonly showsRange: boolean
  readonly box: Box | null
  /** The number of slices that the lesion has grown on, or 0 if it has not grown yet. */
  readonly grownSlices: number
  /**
   * The first and the last slice that the lesion could grow to, counted from 1. Only set if the lesion seems to go on
   * beyond them.
   */
  readonly cut: readonly [first: number, last: number] | null
  /** Slices at the ends of the lesion that could not be read when it grew, counted from 1. It may go on there. */
  readonly leftOut: readonly number[]
  /** What a press on the image does at the moment, or that the lesion is growing. */
  readonly busy: 'picking' | 'drawingBox' | 'growing' | null
  readonly loading: { readonly loaded: number; readonly total: number } | null
  readonly error: WizardError | null
  /** The outcome of the last correction, until the user takes it back or goes on to something else. */
  readonly note: CorrectionNote | null
  /** The brush with which the user has last corrected the lesion in this method. Null if he has not left it yet. */
  readonly brush: Pick<Hand, 'brush' | 'brushMm'> | null
  /** The range that the program has suggested. Null once the user has changed it and this has been reported. */
  readonly suggested: { readonly low: number; readonly high: number } | null
}

const CT = { bounds: { min: -1000, max: 3000 }, widest: { min: -1024, max: 3071 } }
const OTHERS = { bounds: { min: 0, max: 4095 }, widest: { min: 0, max: 65_535 } }

export const newWizard = (isCt: boolean): Wizard => ({
  step: 1, isChecked: false, seed: null, range: null, ...(isCt ? CT : OTHERS), showsRange: true, box: null, grownSlices: 0, cut: null, leftOut: [],
  busy: null, loading: null, error: null, note: null, brush: null, suggested: null,
})
