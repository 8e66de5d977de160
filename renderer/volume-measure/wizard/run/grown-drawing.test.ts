import { expect, test } from 'vitest'
import { regionOf, type Region } from '../../../../workers/lesions/region.ts'
import { lesion as savedLesion } from '../../../../tests/stores/make-lesion.ts'
import { newWizard, NOT_KNOWN, NOTHING_DRAWN, type Lesion, type LesionDrawing } from '../../../lesions/index.ts'
import { drawingOfSaved } from '../../results/saved-drawing.ts'
import { grownInto, withoutGrown } from './grown-drawing.ts'

const square = (x: number): Region => regionOf({ x, y: 0, width: 4, height: 4, resolution: 1, inside: new Uint8Array(16).fill(1) })!

const BY_HAND: LesionDrawing = { ...NOTHING_DRAWN, regions: new Map([['1', square(0)], ['2', square(0)]]) }
const FIRST = new Map([['2', square(2)], ['3', square(0)]])
const SECOND = new Map([['3', square(8)]])

const grow = (drawing: LesionDrawing, grown: ReadonlyMap<string, Region>, saved?: Lesion['saved']) => grownInto(drawing, grown, newWizard(true), saved)

test('growing keeps outlines drawn by hand and replaces those that have grown before', () => {
  const first = grow(BY_HAND, FIRST)
  expect([...first.regions]).toEqual([['1', square(0)], ['2', { ...square(0), width: 6, runs: [24] }], ['3', square(0)]])
  const corrected = { ...first, regions: new Map([...first.regions, ['4', square(0)]]) }
  expect([...grow(corrected, SECOND).regions]).toEqual([['1', square(0)], ['2', square(0)], ['3', square(8)]])
  // What was drawn on further slices stays once it is saved as such, but nothing that had leaked.
  const bySlices = (drawing: LesionDrawing) => ({ record: { ...savedLesion('a'), method: 'slice' }, drawing }) as const
  expect(new Map(grow(corrected, SECOND, bySlices(corrected)).regions)).toEqual(new Map([['4', square(0)], ['1', square(0)], ['2', square(0)], ['3', square(8)]]))
  const reopened = { ...corrected, kept: NOT_KNOWN }
  expect([...grow(reopened, new Map(), bySlices(reopened)).regions.keys()]).toEqual(['1', '2', '3', '4'])
  expect(withoutGrown(corrected)).toMatchObject(BY_HAND)
  expect(withoutGrown(BY_HAND)).toBe(BY_HAND)
})

test('a saved result that has grown is replaced and reset too, or it could never become smaller', () => {
  const image = { uid: '1.2.3.4.5', rows: 50, columns: 50 }
  const saved = drawingOfSaved({ ...savedLesion('a'), method: 'auto' }, { images: [image], indices: new Map([[image.uid, 0]]) })!
  expect([saved, grow(saved, SECOND), withoutGrown(saved)].map(({ regions }) => [...regions.keys()])).toEqual([[image.uid], ['3'], []])
})
