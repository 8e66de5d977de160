/** How far the user has come on the semi-automatic way to a lesion. It stays with the lesion, whatever else is shown. */

/** 1 seed, 2 range of values, 3 box, 4 growing, 5 correction. */
export type WizardStep = 1 | 2 | 3 | 4 | 5

export type Bounds = { readonly min: number; readonly max: number }

/** In pixels of the image; drawn from (x0, y0) to (x1, y1) in whichever direction. */
export type Box = { readonly x0: number; readonly y0: number; readonly x1: number; readonly y1: number }

/** `image` is a SOP Instance UID; the rest is in pixels of the image. */
export type Seed = { readonly image: string; readonly x: number; readonly y: number; readonly value: number | null }

export type WizardError =
  | 'loadFailed' | 'noPixelSpacing' | 'noSliceSpacing' | 'tooMuchMemory' | 'seedOutOfRange' | 'seedInOtherLesion' | 'leaked'
  | 'nothingFound' | 'needSeed' | 'cancelled'

export type Wizard = {
  /** The furthest that is open to the user. */
  readonly step: WizardStep
  /** The user has kept the result, and nothing has changed since. */
  readonly isChecked: boolean
  readonly seed: Seed | null
  /** Either may be the larger. */
  readonly range: { readonly low: number; readonly high: number } | null
  /** Between which the range is set, and the furthest that they may move. */
  readonly bounds: Bounds
  readonly widest: Bounds
  readonly showsRange: boolean
  readonly box: Box | null
  /** 0 before the first time. */
  readonly grownSlices: number
  /** The slices, counted from 1, between which it grew, where it may go on beyond them. */
  readonly cut: readonly [first: number, last: number] | null
  /** What the image is for just now. */
  readonly busy: 'picking' | 'drawingBox' | 'growing' | null
  readonly loading: { readonly loaded: number; readonly total: number } | null
  readonly error: WizardError | null
  /** The range that the seed or "Automatic" brought; nothing once its change is reported. */
  readonly suggested: { readonly low: number; readonly high: number } | null
}

const CT = { bounds: { min: -1000, max: 3000 }, widest: { min: -1024, max: 3071 } }
const OTHERS = { bounds: { min: 0, max: 4095 }, widest: { min: 0, max: 65_535 } }

export const newWizard = (isCt: boolean): Wizard => ({
  step: 1, isChecked: false, seed: null, range: null, ...(isCt ? CT : OTHERS), showsRange: true, box: null, grownSlices: 0, cut: null,
  busy: null, loading: null, error: null, suggested: null,
})
