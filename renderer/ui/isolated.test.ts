import { expect, test } from 'vitest'
import { isolated } from './isolated.ts'
import { i18n } from './page-locale.ts'

const [FIRST, END, MIRROR] = ['\u2068', '\u2069', '\u202e']

test.each([
  ['T1 äöü 山田', 'T1 äöü 山田'],
  ['מוח 12', `${FIRST}מוח 12${END}`],
  [`Head${MIRROR}`, `${FIRST}Head${END}`],
  [`a${END}b${FIRST}c`, `${FIRST}abc${END}`],
  [`${FIRST}מוח${END} · 1/30`, `${FIRST}${FIRST}מוח${END} · 1/30${END}`],
])('%j is kept apart as %j', (text, expected) => expect(isolated(text)).toBe(expected))

test('so are the names within the texts of the program', () => {
  expect(i18n.t('keyImages.entry', { series: 'מוח', n: 3 })).toBe(`${FIRST}מוח${END} · slice 3`)
})
