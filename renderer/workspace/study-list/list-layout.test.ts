import { expect, it } from 'vitest'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { hasNamesake, layOut, rowsOf, topAfterChange, topHolding, topShowingKeyImages } from './list-layout.ts'

/** A list of patients with one study each. The series of patient a are a1, a2 and so on. */
const listOf = (patients: Readonly<Record<string, number>>, keyImages = 0) =>
  layOut(
    buildDicomIndex(
      Object.entries(patients).flatMap(([patientName, series]) =>
        Array.from({ length: series }, (_, at) => ({
          filePath: `${patientName}${at}`,
          patientName,
          studyInstanceUID: patientName,
          seriesInstanceUID: `${patientName}${at + 1}`,
          seriesNumber: at + 1,
          hasPixelData: true,
        })),
      ),
    ),
    () => ({ images: Array.from({ length: keyImages }, (_, at) => ({ key: String(at), label: '' })), areRead: true, isOpen: true }),
  )

it('puts headings above their series and patients apart', () => {
  const list = listOf({ a: 1, b: 2 })
  expect(Array.from(rowsOf(list), ({ key, start }) => `${key} ${start}`)).toEqual([
    'A 0', 'A a 44', 'a1 86', 'B 160', 'B b 204', 'b1 246', 'b2 308',
  ])
  expect(list.height).toBe(382)
})

it('keeps room for the heading of key images until it is known that there are none', () => {
  const file = { patientName: 'a', studyInstanceUID: 'a', seriesInstanceUID: 'a' }
  const index = buildDicomIndex([{ ...file, filePath: '1', hasPixelData: true }, { ...file, filePath: '2', sopInstanceUID: '2', kind: 'keyObject', hasPixelData: false }])
  const heightWith = (count: number, areRead: boolean) =>
    layOut(index, () => ({ images: Array.from({ length: count }, () => ({ key: '1', label: '' })), areRead, isOpen: false })).height
  expect(heightWith(0, false)).toBe(heightWith(1, true))
  expect(heightWith(0, true)).toBe(layOut(index).height)
  expect(heightWith(0, true)).toBeLessThan(heightWith(0, false))
})

it('finds the patients who share a name', () => {
  const patients = [['1', 'Ali^Veli'], ['2', 'Ay^Su'], ['3', 'ALI^VELI'], ['4', undefined], ['5', undefined]] as const
  const index = buildDicomIndex(patients.map(([id, patientName]) => ({ filePath: id, patientId: id, patientName, studyInstanceUID: id, seriesInstanceUID: id, hasPixelData: true })))
  const list = layOut(index)
  expect(list.patients.filter((_, at) => hasNamesake(list, at)).map(({ patient }) => patient.patientId)).toEqual(['1', '3'])
})

const many = { b: 30 }
const withOneAbove = { a: 3, b: 30 }
const addedHeight = 3 * 62 + 86 + 12

it.each([
  ['at the top, patients above what is there move it down', many, withOneAbove, 0, undefined, 0],
  ['further down they leave what is read in its place', many, withOneAbove, 500, undefined, 500 + addedHeight],
  ['a series in view needs no scrolling', many, many, 0, 'b3', 0],
  ['a series that is cut off comes in whole', many, many, 0, 'b7', 86 + 7 * 62 - 500],
  ['one under the headings comes out below them', many, many, 100, 'b2', 62],
  ['one far away comes to the middle', many, many, 0, 'b20', 86 + 19.5 * 62 - (500 + 86) / 2],
  ['one that is pushed out comes back', many, { a: 10, b: 30 }, 0, 'b1', 10 * 62 + 86 + 12 + 86 + 31 - (500 + 86) / 2],
  ['one that has gone changes nothing', many, many, 300, 'gone', 300],
])('%s', (_, before, after, top, shown, expected) => {
  expect(topAfterChange(listOf(before), listOf(after), { top, height: 500 }, shown)).toBe(expected)
})

it.each([
  ['patients above it come', many, withOneAbove, 0, 86 + 100, addedHeight],
  ['patients above it go, even from the top of the list', withOneAbove, many, 0, addedHeight + 100, -addedHeight],
  ['what is below it changes', withOneAbove, { a: 3, b: 1 }, 20, 100, 20],
  ['it is gone, and what followed takes its place', { a: 3, b: 2 }, { b: 2 }, 0, 100, 0],
])('a row stays under the pointer when %s', (_, before, after, top, at, expected) => {
  expect(topHolding(listOf(before), listOf(after), { top, height: 500 }, at)).toBe(expected)
})

const keyImagesStart = 86 + 30 * 62

it.each([
  ['a few come in whole', 5, keyImagesStart - 470, keyImagesStart + 6 * 30 - 500],
  ['of many the first ones come, with their heading below those that stay at the top', 40, keyImagesStart - 470, keyImagesStart - 86],
  ['those in view need no scrolling', 5, keyImagesStart - 250, keyImagesStart - 250],
])('of unfolded key images %s', (_, count, top, expected) => {
  expect(topShowingKeyImages(listOf(many, count), 'B b', { top, height: 500 })).toBe(expected)
})
