import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { firstAnswer } from './first-answer.ts'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Who is asked answers after so many ms, fails, or is never heard of. */
type Asked = number | 'fails' | 'lost'

const answers = (...asked: readonly Asked[]) => {
  let count = 0
  const ask = () => {
    const who = count++
    const after = asked[who]
    if (after === 'fails') return Promise.reject(new Error(`no ${who + 1}`))
    return new Promise<string>((resolve) => typeof after === 'number' && setTimeout(resolve, after, `yes ${who + 1}`))
  }
  return firstAnswer(ask).catch((error: Error) => error.message)
}

it.each<readonly [answer: string, asked: readonly Asked[]]>([
  ['yes 1', [4000]],
  ['yes 1', [9000, 'fails']],
  ['yes 1', [9000, 8000]],
  ['yes 2', ['lost', 100]],
  ['no 1', ['fails']],
  ['No answer in time', ['lost', 'lost']],
])('%s', async (answer, asked) => {
  const heard = answers(...asked)
  await vi.runAllTimersAsync()
  expect(await heard).toBe(answer)
})
