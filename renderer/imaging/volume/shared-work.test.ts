import { beforeEach, expect, it, vi } from 'vitest'
import { createSharedWork, type Work } from './shared-work.ts'

const settle = () => new Promise((resolve) => setTimeout(resolve))

let log: string[]
let hold: ReturnType<typeof createSharedWork<string>>
/** Ends the work that is waiting. */
let finish: (result: string) => void

beforeEach(() => {
  log = []
  hold = createSharedWork<string>((result) => log.push(`end ${result}`))
})

const work = (name: string): Work<string> => (signal) => {
  log.push(`start ${name}`)
  signal.addEventListener('abort', () => log.push(`abort ${name}`))
  return new Promise((resolve) => (finish = resolve))
}

it('is done once for all who ask, and ends with its last holder', async () => {
  const both = [hold('a', work('first'), {}), hold('a', work('second'), {})]
  await settle()
  finish('volume')
  const [one, other] = await Promise.all(both)
  one!.release()
  one!.release()
  await settle()
  expect([one!.result, other!.result, log]).toEqual(['volume', 'volume', ['start first']])
  other!.release()
  await settle()
  expect(log).toEqual(['start first', 'abort first', 'end volume'])
})

it('goes on when one of two leaves, and stops when both have', async () => {
  const [leaving, staying] = [new AbortController(), new AbortController()]
  const left = hold('a', work('first'), { signal: leaving.signal })
  const stayed = hold('a', work('second'), { signal: staying.signal })
  await settle()
  leaving.abort()
  await expect(left).rejects.toThrow()
  expect(log).toEqual(['start first'])
  staying.abort()
  await expect(stayed).rejects.toThrow()
  expect(log).toEqual(['start first', 'abort first'])
})

it('can be asked for again after a failure', async () => {
  await expect(hold('a', () => Promise.reject(new Error('no disc')), {})).rejects.toThrow('no disc')
  const again = hold('a', work('again'), {})
  await vi.waitUntil(() => log.includes('start again'))
  finish('volume')
  expect((await again).result).toBe('volume')
})
