import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { watchForWindow } from './late-window.ts'

/** The user's answers to the questions that are open. */
let answers: ((waits: boolean) => void)[] = []
const endings: AbortController[] = []
vi.mock('./start-messages.ts', () => ({
  wantsToWait(ending: AbortController) {
    endings.push(ending)
    return new Promise<boolean>((resolve) => answers.push(resolve))
  },
}))

const quit = vi.fn()
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  answers = []
})
afterEach(() => void vi.useRealTimers())

it('asks after twenty seconds without a window, again where the user waits, and ends only if he wants that', async () => {
  watchForWindow(quit)
  await pass(19)
  expect(answers).toHaveLength(0)
  await pass(2)
  expect(answers).toHaveLength(1)
  answers[0]!(true)
  await pass(21)
  expect(answers).toHaveLength(2)
  expect(quit).not.toHaveBeenCalled()
  answers[1]!(false)
  await pass(0)
  expect(quit).toHaveBeenCalledOnce()
})

it('asks anew whoever starts the program once more, and takes the question away when the window comes', async () => {
  const watch = watchForWindow(quit)
  watch.startedAgain()
  await pass(21)
  watch.startedAgain()
  await pass(0)
  expect(answers).toHaveLength(2)
  // The new question has cancelled the first one.
  answers[0]!(true)
  watch.end()
  expect(endings.at(-1)!.signal.aborted).toBe(true)
  answers[1]!(false)
  await pass(60)
  expect([answers.length, quit.mock.calls.length]).toEqual([2, 0])
})
