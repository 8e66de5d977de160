import { expect, it } from 'vitest'
import { formatMeasured, formatNumber, formatValue, i18n, parseNumber } from './index.ts'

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
  [0.25, '0.3'],
  [0.09996, '0.1'],
  [0.07, '0.07'],
  [0.04853, '0.0485'],
  [-0.00071234, '-0.000712'],
  [3e-17, '0.0'],
  [0, '0.0'],
])('measures %d', (value, text) => {
  expect(formatMeasured(value, 'en')).toBe(text)
})

it.each([[0.145, '0.145'], [0.0947, '0.0947'], [0.5, '0.5'], [0, '0.0'], [0.99996, '1.0'], [-0.7123, '-0.712'], [1.26, '1.3']])('%d on a map', (value, text) => {
  expect(formatValue(value, 'en')).toBe(text)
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
  expect([formatMeasured(0.488), i18n.t('studyBrowser.imagesCount', { count: 1141 })]).toEqual(['0,5', '1.141 görüntü dosyası'])
  await i18n.changeLanguage('en')
  expect(formatMeasured(0.488)).toBe('0.5')
})
