import { beforeEach, expect, it, vi } from 'vitest'
import type { TiltCorrectionStatus } from '../../imaging/index.ts'

const KEY = 'orvelle.gantryTiltChoice'
const stored = new Map<string, string>()
const windowEvents = new EventTarget()

/** Loads the module anew, as a window that has just been opened does. */
async function openWindow(storedText?: string) {
  stored.clear()
  if (storedText !== undefined) stored.set(KEY, storedText)
  vi.resetModules()
  return import('./tilt-choice.ts')
}

beforeEach(() => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => void stored.set(key, text),
  })
  vi.stubGlobal('addEventListener', windowEvents.addEventListener.bind(windowEvents))
})

const failed = (reason: TiltCorrectionStatus['reason']): TiltCorrectionStatus => ({ requested: true, applied: false, reason })

it('keeps what can be true of what is stored', async () => {
  const { tiltChoices } = await openWindow(
    JSON.stringify({
      wanted: { correct: true }, tooSteep: { correct: true, failureReason: 'angle_too_large' }, shortOfMemory: { correct: true, failureReason: 'no_headroom' },
      unwanted: { correct: false }, nonsense: 'yes', '': { correct: true },
    }),
  )
  expect([...tiltChoices.getState()]).toEqual([
    ['wanted', { correct: true }], ['tooSteep', { correct: false, failureReason: 'angle_too_large' }], ['shortOfMemory', { correct: true }],
  ])
  for (const text of ['null', '7', '{']) expect((await openWindow(text)).tiltChoices.getState().size).toBe(0)
})

it('stores each change once, and never asks again for what is impossible', async () => {
  const choice = await openWindow()
  const heard = vi.fn()
  choice.tiltChoices.subscribe(heard)
  choice.setGantryTiltCorrection('A', false)
  choice.setGantryTiltCorrection('A', true)
  choice.setGantryTiltCorrection('A', true)
  expect([heard.mock.calls.length, stored.get(KEY)]).toEqual([1, '{"A":{"correct":true}}'])
  choice.storeGantryTiltFailure('A', failed('no_headroom'))
  choice.storeGantryTiltFailure('A', failed('not_tilted'))
  expect(choice.wantsGantryTiltCorrection('A')).toBe(true)
  choice.storeGantryTiltFailure('A', failed('over_budget'))
  choice.setGantryTiltCorrection('A', true)
  expect([choice.wantsGantryTiltCorrection('A'), choice.gantryTiltFailureReason('A')]).toEqual([false, 'over_budget'])
})

it('follows the other windows', async () => {
  const { wantsGantryTiltCorrection } = await openWindow()
  stored.set(KEY, '{"A":{"correct":true}}')
  windowEvents.dispatchEvent(Object.assign(new Event('storage'), { key: 'another' }))
  expect(wantsGantryTiltCorrection('A')).toBe(false)
  windowEvents.dispatchEvent(Object.assign(new Event('storage'), { key: KEY }))
  expect(wantsGantryTiltCorrection('A')).toBe(true)
})

it.each([
  ['an uncorrected one', false, { requested: false, applied: false }, true],
  ['a corrected one', true, { requested: true, applied: true, angleDeg: 15 }, false],
  ['one that could not be corrected', false, failed('no_headroom'), false],
])('a view of %s is made anew when the user chooses otherwise', async (_, whenUnwanted, shown, whenWanted) => {
  const { isOtherwiseWanted, setGantryTiltCorrection } = await openWindow()
  expect(isOtherwiseWanted('A', shown)).toBe(whenUnwanted)
  setGantryTiltCorrection('A', true)
  expect(isOtherwiseWanted('A', shown)).toBe(whenWanted)
})
