import { expect, test } from 'vitest'
import { linesOf } from './name-above.ts'

test.each([
  [40, ['Doe Jane · 42 · 31/01/1970 F · Gyn']],
  [18, ['Doe Jane · 42', '31/01/1970 F · Gyn']],
  [5, ['Doe Jane', '42', '31/01/1970 F', 'Gyn']],
])('in a picture %d letters wide, the texts above it take as few lines as they can', (most, lines) => {
  expect(linesOf(['Doe Jane', '42', '31/01/1970 F', 'Gyn'], (line) => line.length <= most)).toEqual(lines)
})
