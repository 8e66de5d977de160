import { expect, it } from 'vitest'
import { createDiscSpeed } from './disc-speed.ts'

it.each([
  ['a disc that is slow only at first', [5000, 3000, ...Array<number>(20).fill(90)], false],
  ['one slow file', [90, 90, 90, 90, 90, 600, 90, 90, 90], false],
  ['too few reads to tell', [400, 400, 400, 400, 400], false],
  ['a scratched disc, which stays slow', [90, 90, 400, 400, 90, 90, 400, ...Array<number>(20).fill(1)], true],
])('%s: %j', (_what, reads, isSlow) => {
  const speed = createDiscSpeed()
  for (const ms of reads) speed.note(ms)
  expect(speed.isSlow()).toBe(isSlow)
})
