import { describe, expect, test } from 'vitest'
import { newWizard, type Wizard } from '../../../lesions/index.ts'
import { reportOf } from './flow.ts'
import { nextWizard, type WizardEvent } from './next-wizard.ts'

const SEED = { image: '1.5', x: 20.5, y: 30.5, value: 55 }
const RANGE = { low: 20, high: 60, mean: 40, sd: 10 }
const BOX = { x0: 10, y0: 10, x1: 40, y1: 40 }

const seedPicked: WizardEvent = { type: 'seedPicked', seed: SEED, range: RANGE }
const boxDrawn: readonly WizardEvent[] = [{ type: 'boxDragged', box: BOX }, { type: 'boxReleased' }]
const grown: WizardEvent = { type: 'grown', grownSlices: 7, cut: null, leftOut: [] }

const after = (events: readonly WizardEvent[], from = newWizard(true)) => events.reduce(nextWizard, from)

const ranged = after([{ type: 'pickSeed' }, seedPicked])
const boxed = after([{ type: 'rangeAccepted' }, ...boxDrawn], ranged)
const ready = after([{ type: 'boxAccepted' }], boxed)
const finished = after([{ type: 'growBegun', total: 20 }, grown, { type: 'saved' }], ready)

test.each<readonly [string, Wizard, readonly WizardEvent[], Partial<Wizard>]>([
  ['a seed brings its range', newWizard(true), [{ type: 'pickSeed' }, seedPicked], { step: 2, busy: null, seed: SEED, range: { low: 20, high: 60 }, bounds: { min: -130, max: 210 } }],
  ['without a box, it is drawn next', ranged, [{ type: 'rangeAccepted' }], { step: 3, busy: 'drawingBox' }],
  ['with a box, it stays', finished, [{ type: 'rangeAccepted' }], { step: 3, busy: null, box: BOX }],
  ['a click draws no box', ranged, [{ type: 'drawBox' }, { type: 'boxDragged', box: { ...BOX, x1: 11 } }, { type: 'boxReleased' }], { busy: 'drawingBox', box: null }],
  ['the images of a lesion that grows are counted', ready, [{ type: 'growBegun', total: 20 }, { type: 'imageLoaded' }, { type: 'imageLoaded' }], { busy: 'growing', loading: { loaded: 2, total: 20 } }],
  ['a lesion that has grown is there to be corrected', ready, [{ type: 'growBegun', total: 20 }, grown], { step: 5, busy: null, loading: null, grownSlices: 7, isChecked: false }],
  ['one that has not stays where it was', ready, [{ type: 'growBegun', total: 20 }, { type: 'failed', error: 'leaked' }], { step: 4, busy: null, loading: null, error: 'leaked' }],
  ['another try forgets the error', { ...ready, error: 'leaked' }, [{ type: 'growBegun', total: 20 }], { error: null }],
  ['another seed leaves box and outlines', finished, [{ type: 'pickSeed' }, seedPicked], { step: 2, isChecked: false, box: BOX, grownSlices: 7 }],
  ['another range opens its step again', finished, [{ type: 'boundMoved', bound: 'low', to: 25.4 }], { step: 2, isChecked: false, range: { low: 25, high: 60 } }],
  ['another box opens its step again', finished, [{ type: 'boxChanged', box: { ...BOX, x0: 5 } }], { step: 3, isChecked: false }],
  ['drawing it anew begins with none', finished, [{ type: 'drawBox' }], { step: 3, box: null, busy: 'drawingBox' }],
  ['to look at the range changes nothing', finished, [{ type: 'previewSwitched' }], { step: 5, isChecked: true, showsRange: false }],
  ['the outcome of a correction stays while more is corrected', finished, [{ type: 'corrected', note: 'smoothDone' }, { type: 'saved' }], { note: 'smoothDone' }],
  ['and goes with another step', finished, [{ type: 'corrected', note: 'smoothDone' }, { type: 'boxChanged', box: BOX }], { note: null }],
  ['whoever leaves while drawing has no box', ranged, [{ type: 'drawBox' }, { type: 'boxDragged', box: BOX }, { type: 'stopped' }], { busy: null, box: null }],
  ['whoever leaves otherwise keeps it', ready, [{ type: 'pickSeed' }, { type: 'stopped' }], { busy: null, box: BOX, step: 4 }],
])('%s', (_, from, events, expected) => {
  expect(after(events, from)).toMatchObject(expected)
})

describe('the ends of the range', () => {
  const at = (low: number, high: number, min: number, max: number): Wizard => ({ ...ranged, range: { low, high }, bounds: { min, max } })
  test.each<readonly [string, Wizard, WizardEvent, Partial<Wizard>]>([
    ['a step', at(20.4, 60, 0, 100), { type: 'boundStepped', bound: 'low', by: 1 }, { range: { low: 21, high: 60 }, bounds: { min: 0, max: 100 } }],
    ['a step beyond the end makes room', at(20, 100, 0, 100), { type: 'boundStepped', bound: 'high', by: 1 }, { range: { low: 20, high: 101 }, bounds: { min: 0, max: 200 } }],
    ['a move to it does not, while the slider is held', at(20, 60, 0, 1000), { type: 'boundMoved', bound: 'low', to: 0 }, { range: { low: 0, high: 60 }, bounds: { min: 0, max: 1000 } }],
    ['but does once it is let go', at(0, 60, 0, 1000), { type: 'boundReleased', at: 0 }, { range: { low: 0, high: 60 }, bounds: { min: -350, max: 1000 } }],
    ['never beyond what the modality has', at(-1024, 60, -1024, 1000), { type: 'boundStepped', bound: 'low', by: -1 }, { range: { low: -1024, high: 60 } }],
    ['low may pass high', at(20, 60, 0, 100), { type: 'boundMoved', bound: 'low', to: 80 }, { range: { low: 80, high: 60 } }],
    ['a result saved without its range', at(0, 0, 0, 0), { type: 'boundStepped', bound: 'high', by: 1 }, { range: { low: 0, high: 1 }, bounds: { min: 0, max: 100 } }],
  ])('%s', (_, from, event, expected) => {
    expect(nextWizard(from, event)).toMatchObject(expected)
  })

  test('lie as close around small values, such as those of diffusion in mm²/s, and move in steps as small', () => {
    const diffusion = { low: 0.000636, high: 0.000759, mean: 0.0007, sd: 0.00002 }
    const suggested = nextWizard(newWizard(false), { type: 'seedPicked', seed: SEED, range: diffusion })
    expect(suggested.bounds.min).toBeCloseTo(0.000482, 6)
    expect(suggested.bounds.max).toBeCloseTo(0.000913, 6)
    const stepped = nextWizard(suggested, { type: 'boundStepped', bound: 'low', by: 1 })
    expect(stepped.range!.low).toBeCloseTo(0.000637, 9)
    const moved = after([{ type: 'boundMoved', bound: 'high', to: suggested.bounds.max }, { type: 'boundReleased', at: suggested.bounds.max }], stepped)
    expect(moved.range!.high).toBeCloseTo(0.000913, 6)
    expect(moved.bounds.max).toBeCloseTo(0.001064, 6)
  })
})

test('each change is reported once', () => {
  let wizard = newWizard(true)
  const reports = [
    { type: 'pickSeed' }, seedPicked, { type: 'boundMoved', bound: 'low', to: 30 }, { type: 'boundMoved', bound: 'low', to: 10 },
    { type: 'rangeSuggested', range: RANGE }, { type: 'boundMoved', bound: 'low', to: 10 }, { type: 'rangeAccepted' }, ...boxDrawn, { type: 'drawBox' }, grown,
  ].flatMap((event) => {
    const before = wizard
    wizard = nextWizard(before, event as WizardEvent)
    return reportOf(event as WizardEvent, before, wizard) ?? []
  })
  expect(reports).toEqual([
    { step: 'seed_picked' }, { step: 'range_adjusted', rangeDirection: 'narrower' }, { step: 'box_set' }, { step: 'segmentation_done', slices: 7 },
  ])
})
