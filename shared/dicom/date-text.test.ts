import { expect, test } from 'vitest'
import { formatDicomDate, formatDicomTime } from './date-text.ts'

test.each([
  ['20240305', '05/03/2024'],
  [' 1999.03.10 ', '1999.03.10'],
  [' ', undefined],
])('the date "%s" reads %s', (stored, shown) => expect(formatDicomDate(stored)).toBe(shown))

test.each([
  ['091502.123', '09:15', '09:15:02'],
  ['09:15:02', '09:15', '09:15:02'],
  ['0915', '09:15', undefined],
  ['09', undefined, undefined],
])('the time "%s" reads %s, and to the second %s', (stored, toMinute, toSecond) => {
  expect([formatDicomTime(stored, 'minute'), formatDicomTime(stored, 'second')]).toEqual([toMinute, toSecond])
})
