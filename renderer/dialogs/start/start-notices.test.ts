/*
 * Checks which notices a start or a change of layout brings up. The tests put raw values into a
 * Map behind a stubbed localStorage, call the functions, and look at the answer or at what was
 * written.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { isFirstLaunch } from './first-launch.ts'
import { markMultiViewportTipsHidden, shouldShowMultiViewportTips } from './multi-viewport-tips.ts'
import { compareVersions, markWhatsNewHidden, takeWhatsNewDecision, WHATS_NEW_CONTENT_ID } from './whats-new.ts'

const ACCEPTED = 'orvelle.disclaimerAccepted'
const LAST = 'orvelle.whatsNew.lastVersion'

let stored: Map<string, string>
beforeEach(() => {
  stored = new Map()
  vi.stubGlobal('localStorage', { getItem: (key: string) => stored.get(key) ?? null, setItem: (key: string, value: string) => void stored.set(key, value) })
  return () => vi.unstubAllGlobals()
})

// Each row gives the stored values, the running version and whether the notice is due. "1.5" is
// above "1.4.9" because 5 beats 4 in the second part. An empty acceptance still proves earlier
// use, since only null counts as absent.
it.each<[string, Record<string, string>, string, boolean]>([
  ['the very first start', {}, '1.5.0', false],
  ['an update from before there were notices', { [ACCEPTED]: '' }, '1.5.0', true],
  ['the same version', { [LAST]: '1.5.0' }, '1.5.0', false],
  ['a lower version', { [LAST]: '1.6.0' }, '1.5.0', false],
  ['an update', { [LAST]: '1.4.9' }, '1.5', true],
  ['a candidate of the same version', { [LAST]: '1.5.0' }, '1.5.0-rc1', false],
  ['a notice that was shown', { [LAST]: '1.4.0', 'orvelle.whatsNew.shownContentId': WHATS_NEW_CONTENT_ID }, '1.5.0', false],
])('what is new, after %s: %j %s', (_, before, version, isShown) => {
  // The stub looks up the variable `stored` at each call, so a new Map takes effect without
  // stubbing again.
  stored = new Map(Object.entries(before))
  expect(takeWhatsNewDecision(version)).toBe(isShown)
  // The version is stored even if nothing is shown, and a lower one replaces a higher one.
  expect(stored.get(LAST)).toBe(version)
  // The first call has stored this version, so the second finds no update.
  expect(takeWhatsNewDecision(version)).toBe(false)
})

it('never shows what is new to whoever has had enough', () => {
  stored.set(LAST, '1.0.0')
  markWhatsNewHidden()
  expect(takeWhatsNewDecision('2.0.0')).toBe(false)
})

it('compares versions by their numbers', () => {
  // 10 beats 9 as a number, though not as text. A part that is absent or no number counts as 0.
  expect([compareVersions('1.10', '1.9.9'), compareVersions('1.5', '1.5.0'), compareVersions('x', '0.0.1')]).toEqual([1, 0, -1])
})

it('asks for acceptance until there is one', () => {
  expect(isFirstLaunch()).toBe(true)
  stored.set(ACCEPTED, '')
  expect(isFirstLaunch()).toBe(true)
  // The text "false" is not empty, so it counts as an acceptance.
  stored.set(ACCEPTED, 'false')
  expect(isFirstLaunch()).toBe(false)
})

it('shows the tips whenever one cell becomes several', () => {
  const shown = () => [shouldShowMultiViewportTips('1x1', '2x2'), shouldShowMultiViewportTips('2x2', '1x3'), shouldShowMultiViewportTips('1x1', '1x1')]
  expect(shown()).toEqual([true, false, false])
  // The text "true" does not count as a mark; what markMultiViewportTipsHidden writes does.
  stored.set('orvelle.multiViewportTips.hidden.v1', 'true')
  expect(shown()).toEqual([true, false, false])
  markMultiViewportTipsHidden()
  expect(shown()).toEqual([false, false, false])
})

it('works without storage', () => {
  vi.stubGlobal('localStorage', undefined)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The first two hold back when storage cannot be read, as they could not remember an answer. The
  // tips do appear, because nothing is marked as hidden.
  expect([isFirstLaunch(), takeWhatsNewDecision('1.5.0'), shouldShowMultiViewportTips('1x1', '2x1')]).toEqual([false, false, true])
})
