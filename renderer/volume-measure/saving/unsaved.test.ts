import { expect, test } from 'vitest'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { initialLesionList, methodOf, NOTHING_DRAWN, type Lesion, type LesionDrawing } from '../../lesions/index.ts'
import type { Stack } from '../measured/stack.ts'
import { wayToOpen, savedRowState } from './saved-rows.ts'
import { isSavedUnchanged, lesionsToLose, unsavedLesions, volumeOf, whyNotSavable } from './unsaved.ts'

const uids = ['1', '2', '3', '4', '5']
const stack: Stack = {
  images: uids.map((uid) => ({ uid, rows: 100, columns: 100, pixelSpacing: [1, 1] })),
  indices: new Map(uids.map((uid, index) => [uid, index])),
  spacingMm: 2,
}
const square = { x: 10, y: 10, width: 10, height: 10, runs: [100], startsWithOne: true } as const
const outlined = (...images: readonly string[]): LesionDrawing => ({ ...NOTHING_DRAWN, regions: new Map(images.map((uid) => [uid, square])) })
const measured: LesionDrawing = {
  regions: new Map(),
  lines: { a: { image: '2', from: [0, 0], to: [40, 0] }, b: { image: '2', from: [0, 0], to: [0, 30] } },
  marks: { first: '4', last: '2' },
}
const [empty] = initialLesionList('cell').lesions as readonly [Lesion]
const record = (volumeCm3: number): VolumeResultRecord => ({ ...savedLesion('a'), volumeCm3 })
const saved = (drawing: LesionDrawing, volumeCm3 = volumeOf({ drawing, interpolates: true }, stack)!): Lesion => ({ ...empty, drawing, saved: { record: record(volumeCm3), drawing } })

test('a lesion counts as saved only while drawing, volume and record are unchanged', () => {
  const results = [{ id: 'a' }]
  const whole = saved(outlined('1', '2', '3'))
  const withGap = saved(outlined('1', '5'))
  expect(isSavedUnchanged(whole, stack, results)).toBe(true)
  // A new drawing counts as unsaved even if it has the same shapes.
  expect(isSavedUnchanged({ ...whole, drawing: outlined('1', '2', '3') }, stack, results)).toBe(false)
  // The study's file does not have the record, because it was deleted or never written.
  expect(isSavedUnchanged(whole, stack, [])).toBe(false)
  // Filling in slices only changes the volume of a lesion that has a gap.
  expect([whole, withGap].map((lesion) => isSavedUnchanged({ ...lesion, interpolates: false }, stack, results))).toEqual([true, false])

  const list = { lesions: [whole, { ...empty, id: 'new', drawing: measured }, empty], activeId: whole.id, nextN: 4, series: null, hand: {} as never, stack }
  expect(unsavedLesions(list, results).map(({ id }) => id)).toEqual(['new'])
  expect(lesionsToLose(list, results, 'active')).toEqual([])
  // The volume has changed here only because slices between outlines do not count any more. Leaving loses nothing.
  const counted = { ...list, lesions: [{ ...withGap, interpolates: false }] }
  expect([unsavedLesions(counted, results), lesionsToLose(counted, results, 'all')]).toEqual([counted.lesions, []])
})

test.each([
  ['outlines', outlined('1', '2'), undefined],
  ['outlines with a gap', outlined('1', '5'), undefined],
  ['three lengths', measured, undefined],
  ['only one mark', { ...measured, marks: { first: '1' } }, 'incomplete'],
  ['nothing', NOTHING_DRAWN, 'incomplete'],
])('whether %s can be saved', (_, drawing, why) => {
  expect(whyNotSavable({ ...empty, drawing }, stack)).toBe(why)
})

test('without a spacing nothing is saved', () => {
  const { spacingMm: _, ...uneven } = stack
  const bare = { ...stack, images: stack.images.map(({ uid, rows, columns }) => ({ uid, rows, columns })) }
  const lesion = { ...empty, drawing: outlined('1') }
  expect([uneven, bare].map((each) => whyNotSavable(lesion, each))).toEqual(['noSliceSpacing', 'noPixelSpacing'])
})

test('a lesion is saved with the method that it was measured by', () => {
  expect(methodOf({ drawing: outlined('1'), kind: 'abc' })).toBe('slice')
  expect(methodOf({ drawing: outlined('1'), kind: 'auto' })).toBe('auto')
  expect(methodOf({ drawing: measured, kind: 'slice' })).toBe('abc')
  expect(volumeOf({ drawing: measured, interpolates: true }, stack)).toBeCloseTo(3.6)
})

test('a saved lesion can be shown only on its own series, once all its images are there', () => {
  const outline = (sopInstanceUID: string) => ({ sopInstanceUID, outer: [], holes: [] })
  const of = (changes: Partial<VolumeResultRecord>) => savedRowState({ ...record(1), seriesInstanceUID: 's', ...changes }, 's', stack)
  expect(of({ outlines: [outline('1'), outline('5')] })).toEqual({ canShow: true })
  expect(of({ outlines: [outline('1'), outline('6')] }).why).toBe('not_loaded')
  expect(of({ outlines: [] }).why).toBe('no_position')
  expect(of({ outlines: [], seriesInstanceUID: 't' }).why).toBe('other_series')
})

test('a saved lesion replaces the active one only when the list is full', () => {
  const list = (...lesions: readonly Lesion[]) => ({ lesions, activeId: lesions[0]!.id, nextN: 9 })
  const busy = Array.from({ length: 8 }, (_, n): Lesion => ({ ...empty, id: `${n}`, drawing: measured }))
  // While a lesion is being saved, the list of the saved ones has it already.
  expect(wayToOpen({ id: 'a' }, list(...busy.slice(1), { ...busy[0]!, id: 'open', recordId: 'a' }))).toEqual({ type: 'open', lesionId: 'open' })
  // The lesion was emptied after it was opened, so the saved drawing can be opened again.
  expect(wayToOpen({ id: 'a' }, list(busy[0]!, { ...saved(measured), id: 'reset', recordId: 'a', drawing: NOTHING_DRAWN }))).toEqual({ type: 'empty', lesionId: 'reset' })
  expect(wayToOpen({ id: 'a' }, list(empty)).type).toBe('empty')
  expect(wayToOpen({ id: 'a' }, list(...busy.slice(1))).type).toBe('new')
  expect(wayToOpen({ id: 'a' }, list(...busy))).toEqual({ type: 'active', lesionId: '0' })
})
