/** The state machine of the semi-automatic method. Changing an earlier step closes the later ones again. */
import type { SuggestedRange } from '../../../../workers/lesions/growing/suggested-range.ts'
import type { Box, CorrectionNote, Seed, Wizard, WizardError, WizardStep } from '../../../lesions/index.ts'
import { MIN_BOX_PX } from '../../measured/lesion-limits.ts'
import { boundsAround, decimalsWithin, unitWithin, widenedFor } from './range-bounds.ts'

export type Bound = 'low' | 'high'

type Events = {
  readonly pickSeed: object
  readonly seedPicked: { readonly seed: Seed; readonly range: SuggestedRange }
  readonly rangeSuggested: { readonly range: SuggestedRange }
  readonly boundMoved: { readonly bound: Bound; readonly to: number }
  readonly boundReleased: { readonly at: number }
  readonly boundStepped: { readonly bound: Bound; readonly by: -1 | 1 }
  readonly previewSwitched: object
  readonly rangeAccepted: object
  readonly drawBox: object
  readonly boxDragged: { readonly box: Box }
  readonly boxReleased: object
  readonly boxChanged: { readonly box: Box }
  readonly boxAccepted: object
  readonly growBegun: { readonly total: number }
  readonly imageLoaded: object
  readonly grown: Pick<Wizard, 'grownSlices' | 'cut' | 'leftOut'>
  readonly failed: { readonly error: WizardError }
  readonly corrected: { readonly note: CorrectionNote }
  readonly brushTaken: object
  readonly saved: object
  /** The user has cancelled picking, drawing or growing, or has left the method. */
  readonly stopped: object
}

type EventName = keyof Events
export type WizardEvent = { [Name in EventName]: { readonly type: Name } & Events[Name] }[EventName]

const changedFrom = (wizard: Wizard, step: WizardStep): Wizard =>
  ({ ...wizard, isChecked: false, step: Math.min(wizard.step, step) as WizardStep })

const withRange = (wizard: Wizard, suggested: SuggestedRange): Wizard => {
  const range = { low: suggested.low, high: suggested.high }
  return { ...wizard, range, suggested: range, bounds: boundsAround(suggested, wizard.widest) }
}

const drawingBox = (wizard: Wizard): Wizard => ({ ...wizard, box: null, busy: 'drawingBox' })

const isLargeEnough = ({ x0, y0, x1, y1 }: Box) => Math.min(Math.abs(x1 - x0), Math.abs(y1 - y0)) >= MIN_BOX_PX

const rounded = (value: number, { bounds }: Wizard) => Number(value.toFixed(decimalsWithin(bounds)))

/** If `value` lies at an end of the sliders, that end moves outwards in this `direction`. */
const widened = (wizard: Wizard, value: number, direction: -1 | 1): Wizard =>
  ({ ...wizard, bounds: widenedFor(wizard.bounds, value, direction, wizard.widest) })

/** Moves one end of the range to `value`, as far as the sliders reach. */
function withBound(wizard: Wizard, bound: Bound, value: number): Wizard {
  if (!wizard.range) return wizard
  const { min, max } = wizard.bounds
  const range = { ...wizard.range, [bound]: Math.min(max, Math.max(min, value)) }
  const isAsSuggested = range.low === wizard.suggested?.low && range.high === wizard.suggested.high
  return { ...changedFrom(wizard, 2), range, suggested: isAsSuggested ? wizard.suggested : null }
}

const TRANSITIONS: { readonly [Name in EventName]: (wizard: Wizard, event: Events[Name]) => Wizard } = {
  pickSeed: (wizard) => ({ ...wizard, error: null, busy: 'picking' }),
  seedPicked: (wizard, { seed, range }) => ({ ...withRange(wizard, range), seed, error: null, busy: null, step: 2, isChecked: false }),
  rangeSuggested: (wizard, { range }) => ({ ...withRange(changedFrom(wizard, 2), range), suggested: wizard.suggested && range }),
  boundMoved: (wizard, { bound, to }) => withBound(wizard, bound, rounded(to, wizard)),
  // While the slider is held, its ends stay where they are, or the value would run away from the pointer.
  boundReleased: (wizard, { at }) => widened(widened(wizard, at, -1), at, 1),
  boundStepped(wizard, { bound, by }) {
    const value = rounded(wizard.range?.[bound] ?? 0, wizard)
    return withBound(widened(wizard, value, by), bound, value + by * unitWithin(wizard.bounds))
  },
  previewSwitched: (wizard) => ({ ...wizard, showsRange: !wizard.showsRange }),
  rangeAccepted: (wizard) => ({ ...(wizard.box ? wizard : drawingBox(wizard)), step: 3 }),
  drawBox: (wizard) => drawingBox(changedFrom(wizard, 3)),
  boxDragged: (wizard, { box }) => ({ ...wizard, box }),
  // A mere click draws no box. The user can still drag one.
  boxReleased: (wizard) => (wizard.box && isLargeEnough(wizard.box) ? { ...wizard, busy: null } : { ...wizard, box: null }),
  boxChanged: (wizard, { box }) => ({ ...changedFrom(wizard, 3), box }),
  boxAccepted: (wizard) => ({ ...wizard, step: 4 }),
  growBegun: (wizard, { total }) => ({ ...wizard, error: null, note: null, busy: 'growing', loading: { loaded: 0, total } }),
  imageLoaded: (wizard) => ({ ...wizard, loading: wizard.loading && { ...wizard.loading, loaded: wizard.loading.loaded + 1 } }),
  grown: (wizard, { grownSlices, cut, leftOut }) => ({ ...wizard, busy: null, loading: null, grownSlices, cut, leftOut, isChecked: false, step: 5 }),
  failed: (wizard, { error }) => ({ ...wizard, busy: null, loading: null, error }),
  corrected: (wizard, { note }) => ({ ...wizard, note }),
  brushTaken: (wizard) => ({ ...wizard, note: null }),
  saved: (wizard) => ({ ...wizard, isChecked: true }),
  stopped: (wizard) => ({ ...wizard, busy: null, loading: null, note: null, box: wizard.busy === 'drawingBox' ? null : wizard.box }),
}

export function nextWizard(wizard: Wizard, event: WizardEvent): Wizard {
  // The compiler cannot see that the event has the type that belongs to the function of its name.
  const next = (TRANSITIONS[event.type] as (wizard: Wizard, event: WizardEvent) => Wizard)(wizard, event)
  // What has come of a correction is of no interest at another step.
  return next.note && next.step < 5 ? { ...next, note: null } : next
}

/** True if there is a box and it is not being drawn at the moment. */
export const hasBox = ({ box, busy }: Wizard): boolean => box !== null && busy !== 'drawingBox'
