import { expect, it } from 'vitest'
import { formatMm, formatNumber, i18n, parseNumber } from './index.ts'

it.each([
  [1234.56, {}, '1234.56', '1234,56'],
  [1234.56, { decimals: 1 }, '1234.6', '1234,6'],
  [1141, { isCount: true }, '1,141', '1.141'],
  [-0.3, { decimals: 0 }, '0', '0'],
  [-2.5, { decimals: 0 }, '-3', '-3'],
  [0.00123, {}, '0.00123', '0,00123'],
])('%d as %j', (value, form, english, turkish) => {
  expect([formatNumber(value, form, 'en'), formatNumber(value, form, 'tr-TR')]).toEqual([english, turkish])
})

it.each([
  [5, '5.0'],
  [0.4883, '0.5'],
  [0.25, '0.25'],
  [0.143, '0.14'],
  [1.25, '1.25'],
  [0.07, '0.07'],
  [0.0485, '0.049'],
  [0, '0.0'],
])('%d mm', (mm, text) => {
  expect(formatMm(mm, 'en')).toBe(text)
})

it.each([
  ['1,000', 1000, 1],
  ['1.000', 1, 1000],
  ['-1,234,567', -1234567, -1234567],
  ['1,234.5', 1234.5, 1234.5],
  ['1.234,5', 1234.5, 1234.5],
  ['0,5', 0.5, 0.5],
  ['0.500', 0.5, 0.5],
  ['12,34', 12.34, 12.34],
  [' 40 ', 40, 40],
  ['.5', 0.5, 0.5],
  ['1,00,0', undefined, undefined],
  ['1,000,0', undefined, undefined],
  ['9'.repeat(400), undefined, undefined],
  ['1e3', undefined, undefined],
  ['-', undefined, undefined],
  ['', undefined, undefined],
])('reads "%s"', (text, english, turkish) => {
  expect([parseNumber(text, 'en'), parseNumber(text, 'tr')]).toEqual([english, turkish])
})

it('follows the window’s language', async () => {
  await i18n.changeLanguage('tr')
  expect([formatMm(0.488), i18n.t('studyBrowser.imagesCount', { count: 1141 })]).toEqual(['0,5', '1.141 görüntü dosyası'])
  await i18n.changeLanguage('en')
  expect(formatMm(0.488)).toBe('0.5')
})
