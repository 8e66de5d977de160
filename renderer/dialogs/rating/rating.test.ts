/*
 * Checks when a user may be asked for a rating, and how comments are cut. Each test gets empty
 * storages in memory, so it can put raw values under the keys and see what the functions make of
 * them.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { isCloseRatingEligible, noteCloseRatingLaunch, readCloseRatingPromptState } from './close-rating-eligibility.ts'
import { featureRatingAutoEligible, persistFeatureRatingShown, readFeatureRatingState } from './feature-rating.ts'
import { normalizeComment } from './rating-action.ts'

const COUNT = 'orvelle.closeRating.launchCount'
const DAY_MS = 24 * 60 * 60 * 1000

const storage = (stored: Map<string, string>) => ({
  getItem: (key: string) => stored.get(key) ?? null, setItem: (key: string, value: string) => void stored.set(key, value),
})
let stored: Map<string, string>
beforeEach(() => {
  stored = new Map()
  vi.stubGlobal('localStorage', storage(stored))
  vi.stubGlobal('sessionStorage', storage(new Map()))
  // Vitest runs the function that beforeEach returns after each test.
  return () => vi.unstubAllGlobals()
})

it('counts a start once, however often its page is loaded', () => {
  // Text that is no number and a negative number count as 0, so the first start makes 1 of them.
  // "3x" is read as 3 and becomes 4.
  for (const [before, after] of [['', 1], ['abc', 1], ['-4', 1], ['3x', 4]] as const) {
    // A new sessionStorage stands for a new start. The second call finds the same one and must not
    // count again.
    vi.stubGlobal('sessionStorage', storage(new Map()))
    stored.set(COUNT, before)
    noteCloseRatingLaunch()
    noteCloseRatingLaunch()
    expect(readCloseRatingPromptState().launchCount, before).toBe(after)
  }
})

it.each([
  ['at the third start', {}, true, true],
  ['not before', { launchCount: 2 }, true, false],
  ['not without an image seen', {}, false, false],
  ['never after an answer', { submitted: true }, true, false],
  ['never after "never"', { dismissedNever: true }, true, false],
])('asks %s', (_, change, hasViewedStudy, isAsked) => {
  const state = { launchCount: 3, dismissedNever: false, submitted: false, ...change }
  expect(isCloseRatingEligible(state, hasViewedStudy)).toBe(isAsked)
})

it('leaves a feature’s user in peace for thirty days', () => {
  const now = Date.now()
  const mayAsk = (days: number) => featureRatingAutoEligible(readFeatureRatingState('3d'), now + days * DAY_MS)
  expect(mayAsk(0)).toBe(true)
  persistFeatureRatingShown('3d', now)
  // At -1 the clock has been set back: the difference is negative and thus still below the quiet
  // time. At exactly 30 days it equals the limit and is no longer quiet.
  expect([mayAsk(-1), mayAsk(29), mayAsk(30)]).toEqual([false, false, true])
  expect(featureRatingAutoEligible(readFeatureRatingState('volume_measure'), now)).toBe(true)
  stored.set('orvelle.featureRating.3d.neverAsk', '1')
  expect(mayAsk(30)).toBe(false)
})

it('cuts long comments', () => {
  // Trimming comes before cutting. The other way round, the two leading spaces would use up room
  // and leave 498 characters.
  expect(normalizeComment(`  ${'x'.repeat(600)} `)).toBe('x'.repeat(500))
})
