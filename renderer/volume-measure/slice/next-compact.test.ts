/*
 * Takes one layout through a shrinking and a growing room: 402 still passes for a room of 400, 403
 * does not, and then 403 must fit.
 */
import { expect, test } from 'vitest'
import { nextCompact } from './next-compact.ts'

test('the tools get shorter where they don’t fit, and long again only once all of them would', () => {
  const full = { isCompact: false, fullHeight: 0 }
  expect(nextCompact(full, 402, 400).isCompact).toBe(false)
  const compact = nextCompact(full, 403, 400)
  expect(compact).toEqual({ isCompact: true, fullHeight: 403 })
  expect(nextCompact(compact, 250, 400)).toEqual(compact)
  expect(nextCompact(compact, 250, 403).isCompact).toBe(false)
})
