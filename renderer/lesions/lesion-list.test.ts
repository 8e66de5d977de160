import { expect, test } from 'vitest'
import {
  addLesion, changeLesion, chooseLesionMethod, initialLesionList, lesionNames, MAX_LESIONS_PER_CELL, newLesionId, removeLesion, VOLUME_RESULT_COLORS, withInterpolation, withOwnColors,
} from './lesion-list.ts'

const [red, blue, green] = VOLUME_RESULT_COLORS
const listOf = (count: number) =>
  Array.from({ length: count - 1 }).reduce<ReturnType<typeof initialLesionList>>((list) => addLesion(list, newLesionId('cell')), initialLesionList('cell'))

test('numbers are given once, colours again, and a neighbour becomes active', () => {
  const three = listOf(3)
  const ids = three.lesions.map(({ id }) => id)
  expect(ids.every((id) => id.startsWith('cell:')) && new Set(ids).size === 3).toBe(true)
  expect(three.lesions.map(({ n, color }) => [n, color])).toEqual([[1, red], [2, blue], [3, green]])
  expect(three.activeId).toBe(ids[2])

  const without = removeLesion({ ...three, activeId: ids[1]! }, ids[1]!)
  expect(without.activeId).toBe(ids[0])
  expect(addLesion(without, 'new').lesions.at(-1)).toMatchObject({ id: 'new', n: 4, color: blue })
  expect(removeLesion({ ...three, activeId: ids[0]! }, ids[0]!).activeId).toBe(ids[1])
  expect(removeLesion(three, ids[0]!).activeId).toBe(ids[2])
})

test('a lesion without a drawing never has the colour of a saved one', () => {
  const colors = (saved: readonly string[], list = listOf(2)) => withOwnColors(list, saved).lesions.map(({ color }) => color)
  expect(colors([])).toEqual([red, blue])
  expect(colors([red])).toEqual([green, blue])
  const drawn = listOf(2).lesions.map((lesion) => ({ ...lesion, drawing: { ...lesion.drawing } }))
  expect(colors([red, blue], { ...listOf(2), lesions: drawn })).toEqual([red, blue])
})

test('a cell has one lesion at least and only so many', () => {
  const one = listOf(1)
  expect(removeLesion(one, one.activeId)).toBe(one)
  const full = listOf(MAX_LESIONS_PER_CELL)
  expect(full.lesions).toHaveLength(MAX_LESIONS_PER_CELL)
  expect(addLesion(full, 'another')).toBe(full)
  expect(removeLesion(full, 'unknown')).toBe(full)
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

test('a lesion is shown and saved under a name that no other has', () => {
  const list = listOf(2)
  const names = (saved: readonly string[], lesions = list.lesions) => [...lesionNames(lesions, saved, (n) => `Lesion ${n}`).values()]
  expect(names([])).toEqual(['Lesion 1', 'Lesion 2'])
  expect(names(['Lesion 1'])).toEqual(['Lesion 2', 'Lesion 3'])
  // The first lesion keeps its name when the second one is saved.
  const record = { name: 'Lesion 3' } as never
  const { lesions } = changeLesion(list, list.activeId, (each) => ({ ...each, saved: { record, drawing: each.drawing } }))
  expect(names(['Lesion 1', 'Lesion 3'], lesions)).toEqual(['Lesion 2', 'Lesion 3'])
})
