import { expect, test } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { createStore } from 'zustand/vanilla'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import type { Cell } from '../../viewer/index.ts'
import { placeOfSaved } from './place-of-saved.ts'
import { bestIndex, middleIndex } from './saved-images.ts'

const images = Array.from({ length: 30 }, (_, index) => `i${index}`)
const square = (side: number) => [[0, 0], [side, 0], [side, side], [0, side]] as const
const outlined = (...outlines: readonly (readonly [image: number, side: number])[]) =>
  ({ method: 'slice', outlines: outlines.map(([image, side]) => ({ sopInstanceUID: `i${image}`, outer: square(side), holes: [] })) }) as const
const line = (axis: 'a' | 'b', image: number) => ({ axis, sopInstanceUID: `i${image}`, p1: [0, 0], p2: [9, 9] }) as const
const abc = (first: number, last: number, ...abcLines: readonly ReturnType<typeof line>[]) =>
  ({ method: 'abc', outlines: [], abcSlices: { firstSop: `i${first}`, lastSop: `i${last}` }, abcLines }) as const

test.each([
  [outlined([3, 1], [4, 1], [5, 1], [6, 1]), 4],
  [abc(10, 20, line('b', 12), line('a', 14)), 14],
  [abc(10, 20), 15],
  [abc(10, 13), 12],
  [outlined([99, 5]), undefined],
])('the middle', (record, index) => {
  expect(middleIndex(record, images)).toBe(index)
})

test('on a rebuilt plane the cell goes to the middle of the lesion', () => {
  const series = images.map((sopInstanceUID, at): InstanceRecord => ({
    filePath: sopInstanceUID, sopInstanceUID, hasPixelData: true, imagePositionPatient: [0, 0, at * 2], imageOrientationPatient: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1],
  }))
  const cell = { ...measuredCell(series), reformat: { state: createStore(() => ({ plane: 'coronal' })) } } as unknown as Cell
  const record = { ...lesion('a'), ...outlined([3, 9], [4, 9], [5, 9]) }
  expect(placeOfSaved(cell, record)).toEqual({ point: { position: [4, 4, 8] } })
})

test.each([
  ['two outlines on one image count together', outlined([5, 10], [6, 8], [6, 8]), 6],
  ['of equal ones the first that was drawn', outlined([8, 5], [2, 5]), 8],
  ['lines have no area', abc(10, 20, line('a', 14)), 14],
])('where most is seen: %s', (_, record, index) => {
  expect(bestIndex(record, images)).toBe(index)
})
