import { expect, test } from 'vitest'
import {
  addLesion, chooseLesionMethod, freeColor, initialLesionList, lesionName, lesionSaveName, MAX_LESIONS_PER_CELL, newLesionId, removeLesion,
  VOLUME_RESULT_COLORS, withInterpolation,
} from './lesion-list.ts'

const [red, blue, green] = VOLUME_RESULT_COLORS
const listOf = (count: number) =>
  Array.from({ length: count - 1 }).reduce<ReturnType<typeof initialLesionList>>((list) => addLesion(list, newLesionId('cell')), initialLesionList('cell'))

test('numbers are given once, and a neighbour becomes active', () => {
  const three = listOf(3)
  const ids = three.lesions.map(({ id }) => id)
  expect(ids.every((id) => id.startsWith('cell:')) && new Set(ids).size === 3).toBe(true)
  expect(three.lesions.map(({ n }) => n)).toEqual([1, 2, 3])
  expect(three.activeId).toBe(ids[2])

  const without = removeLesion({ ...three, activeId: ids[1]! }, ids[1]!)
  expect(without.activeId).toBe(ids[0])
  expect(addLesion(without, 'new').lesions.at(-1)).toMatchObject({ id: 'new', n: 4 })
  expect(removeLesion({ ...three, activeId: ids[0]! }, ids[0]!).activeId).toBe(ids[1])
  expect(removeLesion(three, ids[0]!).activeId).toBe(ids[2])
})

test('once all colours are taken, they are given again', () => {
  expect([[], [red, green], VOLUME_RESULT_COLORS, [...VOLUME_RESULT_COLORS, red]].map(freeColor)).toEqual([red, blue, red, blue])
})

test('a cell has one lesion at least and only so many', () => {
  const one = listOf(1)
  expect(removeLesion(one, one.activeId)).toBe(one)
  const full = listOf(MAX_LESIONS_PER_CELL)
  expect(full.lesions).toHaveLength(MAX_LESIONS_PER_CELL)
  expect(addLesion(full, 'another')).toBe(full)
  expect(removeLesion(full, 'unknown')).toBe(full)
})

test('a new lesion passes over numbers that others have in their names', () => {
  const { lesions, nextN } = addLesion(listOf(2), 'new', (n) => n === 3 || n === 4)
  expect([lesions.at(-1)!.n, nextN]).toEqual([5, 6])
})

test('back at the methods, a lesion is still known by its last one', () => {
  const [lesion] = listOf(1).lesions
  expect(chooseLesionMethod(chooseLesionMethod(lesion!, 'slice'), null)).toMatchObject({ method: null, kind: 'slice' })
})

test('whether slices between outlines count is switched for all lesions but saved ones beside the active one', () => {
  const three = listOf(3)
  const [saved, changed] = three.lesions
  const record = {} as never
  const drawn = { ...changed!.drawing }
  const list = {
    ...three,
    lesions: three.lesions.with(0, { ...saved!, saved: { record, drawing: saved!.drawing } }).with(1, { ...changed!, drawing: drawn, saved: { record, drawing: changed!.drawing } }),
  }
  const switched = withInterpolation(list, false)
  expect(switched.lesions.map(({ interpolates }) => interpolates)).toEqual([true, false, false])
  expect(withInterpolation({ ...list, activeId: saved!.id }, false).lesions[0]!.interpolates).toBe(false)
  expect(addLesion(switched, 'new').lesions.at(-1)!.interpolates).toBe(false)
})

test.each([
  ['its own number', 1, ['Lesion 2'], [], 'Lesion 1'],
  ['the next free one', 1, ['Lesion 1', 'Lesion 2'], [], 'Lesion 3'],
  ['one that is still free', 2, ['Lesion 2', 'Lesion 3'], [], 'Lesion 4'],
  ['one that no lesion beside it shows', 1, ['Lesion 1'], ['Lesion 2', 'Lesion 3'], 'Lesion 4'],
])('a new lesion is saved under %s, and shown under its own', (_, n, taken, beside, expected) => {
  const nameOf = (number: number) => `Lesion ${number}`
  expect(lesionSaveName({ n, saved: null }, taken, nameOf, beside)).toBe(expected)
  expect(lesionName({ n, saved: null }, nameOf)).toBe(`Lesion ${n}`)
  const saved = { record: { name: 'Cyst' } } as never
  expect([lesionSaveName({ n, saved }, [...taken, 'Cyst'], nameOf), lesionName({ n, saved }, nameOf)]).toEqual(['Cyst', 'Cyst'])
})
