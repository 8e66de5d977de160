import { expect, it } from 'vitest'
import { secondsLeft } from './seconds-left.ts'

it.each([
  ['steady', 100, 1000, 10, 90],
  ['too early', 100, 1000, 1.5, undefined],
  ['nothing read yet', 0, 1000, 10, undefined],
  ['an unknown number of files', 100, undefined, 10, undefined],
  ['more files than expected', 1001, 1000, 10, 0],
])('%s', (_, filesProcessed, total, elapsed, expected) => {
  expect(secondsLeft({ filesProcessed, dicomFilesFound: 0, ...(total && { totalFilesExpected: total }) }, elapsed)).toBe(expected)
})
