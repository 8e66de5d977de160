import { expect, test } from 'vitest'
import { measuredNumber } from './measured-number.ts'

test.each([
  [123.456, '123'], [12.345, '12.3'], [1.5, '1.50'], [0.25, '0.250'], [0.01, '0.0100'], [0.001, '0.00100'], [0.0001, '0.000100'],
  [0, '0'], [1e-7, '1e-7'], [7.1e-15, '0'], [NaN, 'NaN'], [-45, '-45.0'],
])('%s reads %s', (value, text) => {
  expect(measuredNumber(value)).toBe(text)
})
