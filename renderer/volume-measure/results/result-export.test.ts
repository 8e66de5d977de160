import { expect, test } from 'vitest'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import { csvFileName, resultsCsv } from './result-csv.ts'
import { cm3Digits, localTime } from './result-text.ts'

const cellsOf = (name: string) => resultsCsv([lesion('a', name)]).split('\r\n')[1]

test.each([
  ['=HYPERLINK("http://x")', `"'=HYPERLINK(""http://x"")",1.5`],
  ['+1', "'+1,1.5"],
  [' @SUM(A1)', "' @SUM(A1),1.5"],
  ['liver, left\nlobe', '"liver, left\nlobe",1.5'],
  ['Kist çapı 2', 'Kist çapı 2,1.5'],
])('a spreadsheet shows %j as it is', (name, start) => {
  expect(cellsOf(name)).toContain(start)
})

test('each column has its value, with or without diameters', () => {
  const measured = { ...lesion('a'), volumeCm3: 0.1 + 0.2, abc: { aMm: 40, bMm: 30, heightMm: 12.5 } }
  const outlined = {
    ...lesion('b'), diameters: { majorMm: 9, minorMm: 8, heightMm: 7 }, uncertainty: { innerShellCm3: 0.2, outerShellCm3: 0.3 },
    signal: { mean: 40, min: -5, max: 90, unit: 'HU' } as const,
  }
  const [names, ...rows] = resultsCsv([measured, outlined]).trimEnd().split('\r\n').map((line) => line.split(','))
  expect(rows.map(({ length }) => length)).toEqual([19, 19])
  const [first, second] = rows.map((values) => Object.fromEntries(names!.map((name, index) => [name, values[index]])))
  expect(first).toMatchObject({
    'Volume (cm3)': '0.30000000000000004', 'Major diameter (mm)': '40', 'Minor diameter (mm)': '30', 'Height (mm)': '12.5', 'Signal mean': '',
    'Series Instance UID': '1.2.3.4',
  })
  expect(second).toMatchObject({
    'Major diameter (mm)': '9', 'Minor diameter (mm)': '8', 'Height (mm)': '7', 'Uncertainty inner (cm3)': '0.2', 'Uncertainty outer (cm3)': '0.3',
    'Signal mean': '40', 'Signal min': '-5', 'Signal max': '90', 'Signal unit': 'HU',
  })
})

test('the file is named after its lesion', () => {
  expect([lesion('a', 'Kist çapı 2'), lesion('a', ''), lesion('a', 'x'.repeat(60))].map((record) => csvFileName([record]))).toEqual([
    'Kist_ap_2-volume.csv', 'lesion-volume.csv', `${'x'.repeat(40)}-volume.csv`,
  ])
  expect(csvFileName([lesion('a'), lesion('b')])).toBe('lesions-volume.csv')
})

test('the number of decimals follows the exact volume, not the rounded one', () => {
  expect([9.996, 10.04, 0.5, 7.255].map(cm3Digits)).toEqual(['10.00', '10.0', '0.50', '7.26'])
})

test('a date that cannot be read is shown as it was stored', () => {
  expect([localTime('2024-03-05T07:08:09'), localTime('yesterday')]).toEqual(['05/03/2024, 07:08', 'yesterday'])
})
