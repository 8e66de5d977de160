import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSliceStepHold } from './slice-step-hold.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a press steps at once, waits, then steps evenly until it ends', () => {
  const step = vi.fn(() => true)
  const hold = createSliceStepHold(300, 50)
  hold.start(step)
  expect(step).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(299)
  expect(step).toHaveBeenCalledTimes(1)
  vi.advanceTimersByTime(101)
  expect(step).toHaveBeenCalledTimes(4)
  hold.stop()
  vi.advanceTimersByTime(1000)
  expect(step).toHaveBeenCalledTimes(4)
})

test('it ends where nothing moves any more, and when the step itself lets go', () => {
  const hold = createSliceStepHold(300, 50)
  const atTheEnd = vi.fn(() => false)
  hold.start(atTheEnd)
  const lettingGo = vi.fn(() => {
    hold.stop()
    return true
  })
  hold.start(lettingGo)
  vi.advanceTimersByTime(1000)
  expect(atTheEnd).toHaveBeenCalledTimes(1)
  expect(lettingGo).toHaveBeenCalledTimes(1)
})
