import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createCinePlayer, type CineTally } from './cine-player.ts'

const DISPLAY_FRAME_MS = 1000 / 60

/** A stack whose images need some time to appear, on a display of 60 frames a second. */
function stackOf(total: number, showMs = 0) {
  const shown: { readonly index: number; readonly at: number }[] = []
  let index = 0
  return {
    shown,
    position: () => ({ index, total }),
    async show(next: number) {
      await new Promise((resolve) => setTimeout(resolve, showMs))
      index = next
      shown.push({ index, at: performance.now() })
    },
  }
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  vi.stubGlobal('requestAnimationFrame', (callback: FrameRequestCallback) =>
    setTimeout(() => callback(performance.now()), DISPLAY_FRAME_MS - (performance.now() % DISPLAY_FRAME_MS)),
  )
  vi.stubGlobal('cancelAnimationFrame', clearTimeout)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

test.each([10, 15, 25, 30, 60])('%s images a second come at that rate, none left out', async (fps) => {
  const stack = stackOf(1000)
  const player = createCinePlayer(stack, () => {})
  player.start(fps, true)
  await vi.advanceTimersByTimeAsync(4000)
  player.stop()
  expect(Math.abs(stack.shown.length - fps * 4)).toBeLessThanOrEqual(1)
  expect(stack.shown.map(({ index }) => index)).toEqual(stack.shown.map((_, at) => at + 1))
})

test('a slow machine slows the clip down, still shows every image, and the late ones are counted', async () => {
  const measure = vi.spyOn(performance, 'measure')
  const stack = stackOf(1000, 100)
  const player = createCinePlayer(stack, () => {})
  player.start(30, true)
  await vi.advanceTimersByTimeAsync(2000)
  player.stop()
  expect(stack.shown.map(({ index }) => index)).toEqual(stack.shown.map((_, at) => at + 1))
  await vi.advanceTimersByTimeAsync(200)
  const { detail } = measure.mock.calls[0]![1] as { detail: CineTally }
  // In the two seconds of the test, 60 images were due.
  expect(detail.shown).toBeGreaterThan(15)
  expect(detail.shown + detail.late).toBeGreaterThan(50)
  expect(detail.shown + detail.late).toBeLessThanOrEqual(61)
})

test('it ends on the last image, or goes on with the first', async () => {
  const stack = stackOf(3)
  const ended = vi.fn()
  const player = createCinePlayer(stack, ended)
  player.start(10, true)
  await vi.advanceTimersByTimeAsync(350)
  expect(stack.shown.map(({ index }) => index)).toEqual([1, 2, 0])
  player.setLoop(false)
  await vi.advanceTimersByTimeAsync(1000)
  expect(stack.shown.map(({ index }) => index)).toEqual([1, 2, 0, 1, 2])
  expect(ended).toHaveBeenCalledExactlyOnceWith(undefined)
})

test('an image that cannot be shown ends it with the failure', async () => {
  const failure = new Error('gone')
  const ended = vi.fn()
  const player = createCinePlayer({ position: () => ({ index: 0, total: 9 }), show: () => Promise.reject(failure) }, ended)
  player.start(30, true)
  await vi.advanceTimersByTimeAsync(200)
  expect(ended).toHaveBeenCalledExactlyOnceWith(failure)
})
