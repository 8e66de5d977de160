import { describe, expect, test } from 'vitest'
import { layoutEcg, toLayoutGroups, type EcgLayoutGroup, type EcgLayoutInput } from './ecg-layout.ts'
import { canonicalLeadLabel } from './leads.ts'
import { partInView } from './sheet-part.ts'

const LEADS = ['I', 'II', 'III', 'aVR', 'aVL', 'aVF', 'V1', 'V2', 'V3', 'V4', 'V5', 'V6']

const group = (labels: readonly string[], seconds = 10, hz = 500): EcgLayoutGroup => ({
  samplingFrequencyHz: hz,
  durationSeconds: seconds,
  channels: labels.map((label) => ({ label, calibrated: true, sampleCount: seconds * hz })),
})
const layout = (groups: readonly EcgLayoutGroup[], rest: Partial<EcgLayoutInput> = {}) =>
  layoutEcg({ groups, containerWidth: 0, containerHeight: 0, zoom: 1, paperSpeedMmPerS: 25, gainMmPerUnit: 10, ...rest })

test('twelve leads of ten seconds fill a sheet of 254 mm', () => {
  const page = layout([group(LEADS)])
  expect([page.mode, page.boxes.length, page.segmentTicks.length, page.scaleLabel]).toEqual(['standard12', 13, 5, '25 mm/s  10 mm/mV'])
  expect([page.contentWidth, page.contentHeight]).toEqual([expect.closeTo(960, 2), expect.closeTo(677.64, 2)])
  expect(page.calibration).toMatchObject({ widthPx: expect.closeTo(18.9, 2), heightPx: expect.closeTo(37.8, 2) })
  const [first] = page.boxes
  expect([first?.width, first?.height]).toEqual([expect.closeTo(236.22, 2), expect.closeTo(151.18, 2)])
})

test.each([10, 20])('at %i mm/mV a millivolt spans as many small squares', (gainMmPerUnit) => {
  const page = layout([group(LEADS)], { gainMmPerUnit, zoom: 1.7 })
  expect(page.boxes[0]!.pxPerUnit / page.pxPerMm).toBeCloseTo(gainMmPerUnit)
})

describe('each lead has its place', () => {
  /** The leads row by row, followed by the strips below them. */
  const places = (groups: readonly EcgLayoutGroup[]) =>
    layout(groups).boxes.toSorted((a, b) => Math.round(a.y - b.y) || a.x - b.x).map(({ label }) => label).join(' ')
  const grid = 'I aVR V1 V4 II aVL V2 V5 III aVF V3 V6'
  test.each<[string, EcgLayoutGroup[], string]>([
    ['in any order', [group(LEADS.toReversed())], `${grid} II`],
    ['by its place where names are missing', [group('abcdefghijkl'.split(''))], 'a d g j b e h k c f i l b'],
    ['with strips of a second group', [group(LEADS), group(['II', 'V1'])], `${grid} II V1`],
    ['without twelve of them', [group(['x', 'y']), group(['z'])], 'x y z'],
  ])('%s', (_, groups, expected) => {
    expect(places(groups)).toBe(expected)
  })

  test.each([
    ['Lead II', 'II'],
    ['lead avr\0', 'aVR'],
    ['V 1', 'V1'],
    ['Lead I (Einthoven)', 'I'],
    ['LEADII', undefined],
    ['V7', undefined],
  ])('"%s" is %s', (label, lead) => {
    expect(canonicalLeadLabel(label)).toBe(lead)
  })
})

test('of a short recording each lead is shown from its beginning, and none is left blank', () => {
  // The leads I, V2 and V5 are in the first, third and last column.
  const starts = (seconds: number) => [0, 7, 10].map((lead) => layout([group(LEADS, seconds)]).boxes[lead]!.sampleStart)
  expect([starts(10), starts(6)]).toEqual([[0, 2500, 3750], [0, 0, 0]])
})

test('a trace without calibration fills its row whatever its numbers are', () => {
  const samples = new Float32Array([1000, 3000, Number.NaN, 2000])
  const groups = toLayoutGroups([{ samplingFrequencyHz: 1, durationSeconds: 4, channels: [{ label: 'x', unit: '', calibrated: false, samples }] }])
  const page = layout(groups, { gainMmPerUnit: 20 })
  const [box] = page.boxes
  const heights = [1000, 3000].map((value) => (box!.baselineY - (value - box!.baseline) * box!.pxPerUnit - box!.y) / box!.height)
  expect(heights).toEqual([expect.closeTo(0.9), expect.closeTo(0.1)])
  expect([page.calibration, page.scaleLabel]).toEqual([undefined, '25 mm/s'])
})

test.each<[string, EcgLayoutGroup[], number, number, number]>([
  ['a page', [group(LEADS)], 1200, 800, 780 / 657.64],
  ['a page in a pane without size', [group(LEADS)], 0, 0, 1],
  ['a page in a slit', [group(LEADS)], 500, 20, 0.02],
  ['little in much room', [group(['x'], 1)], 20_000, 20_000, 8],
  ['a whole minute', [group(['x'], 60, 100)], 960, 5000, 960 / (1504 * (96 / 25.4))],
  ['a row for each of many leads', [group(LEADS), group(LEADS)], 5000, 800, 780 / (614 * (96 / 25.4))],
])('fits %s', (_, groups, containerWidth, containerHeight, zoom) => {
  expect(layout(groups, { zoom: 'fit', containerWidth, containerHeight }).zoom).toBeCloseTo(zoom, 3)
})

test('of a long sheet all that is in view is drawn, and not much more', () => {
  const view = { width: 800, height: 600 }
  for (let left = 0; left <= 99_200; left += 77) {
    const part = partInView({ width: 100_000, height: 700 }, view, { left, top: 0 })
    expect(part.x <= left && part.x + part.width >= left + view.width && part.width <= 1400 && part.height === 700).toBe(true)
  }
})

test.each<[string, EcgLayoutGroup[], 'fit' | 'begin', 'width' | 'height']>([
  ['a usual page begins whole', [group(LEADS)], 'begin', 'height'],
  ['one with a rhythm strip of its own, too', [group(LEADS), group(['II'])], 'begin', 'height'],
  ['with median beats below, the recording can be read at once', [group(LEADS), group(LEADS, 1.2)], 'begin', 'width'],
  ['on request all of it is shown', [group(LEADS), group(LEADS, 1.2)], 'fit', 'height'],
])('%s', (_, groups, zoom, fitted) => {
  const { contentWidth, contentHeight } = layout(groups, { zoom, containerWidth: 900, containerHeight: 500 })
  expect(fitted === 'width' ? contentWidth : contentHeight).toBeCloseTo(fitted === 'width' ? 900 : 500)
})
