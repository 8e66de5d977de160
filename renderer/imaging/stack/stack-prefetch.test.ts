import { expect, it, vi } from 'vitest'
import { createStackPrefetch } from './stack-prefetch.ts'

/** Each test ends the loads itself. */
function startPrefetch(plan: { items: readonly number[]; focus: number; reach: number; concurrency: number }) {
  const loaded = new Set<number>()
  const underWay = new Map<number, () => void>()
  const order: number[] = []
  const onIdle = vi.fn()
  const isLoaded = vi.fn((item: number) => loaded.has(item))
  const prefetch = createStackPrefetch<number>({
    plan: () => ({ ...plan }),
    isLoaded,
    load: (item) => {
      order.push(item)
      return new Promise((resolve) => underWay.set(item, resolve))
    },
    onIdle,
  })
  prefetch.run()
  return {
    order,
    onIdle,
    isLoaded,
    plan,
    prefetch,
    async answer(item: number) {
      loaded.add(item)
      underWay.get(item)!()
      underWay.delete(item)
      await new Promise((settled) => setTimeout(settled))
    },
    async answerAll() {
      while (underWay.size > 0) await this.answer([...underWay.keys()][0]!)
    },
  }
}

it('loads what is nearest to the image on screen, and follows it', async () => {
  const run = startPrefetch({ items: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], focus: 0, reach: Infinity, concurrency: 1 })
  await run.answer(0)
  await run.answer(1)
  run.plan.focus = 7
  await run.answerAll()
  expect(run.order).toEqual([0, 1, 2, 7, 8, 6, 9, 5, 4, 3])
  expect(run.onIdle).toHaveBeenCalledTimes(1)
})

it('keeps to its reach and to the loads allowed at once, and goes on when the plan grows', async () => {
  const run = startPrefetch({ items: [0, 1, 2, 3, 4, 5], focus: 2, reach: 1, concurrency: 2 })
  expect(run.order).toEqual([2, 3])
  await run.answerAll()
  expect(run.order).toEqual([2, 3, 1])
  run.plan.reach = 2
  run.prefetch.run()
  expect(run.order).toEqual([2, 3, 1, 4, 0])
})

it('does not look through all that is loaded each time', async () => {
  const run = startPrefetch({ items: Array.from({ length: 500 }, (_, index) => index), focus: 250, reach: Infinity, concurrency: 6 })
  await run.answerAll()
  expect(run.order).toHaveLength(500)
  expect(run.isLoaded.mock.calls.length).toBeLessThan(5000)
})

it('starts nothing more once stopped', async () => {
  const run = startPrefetch({ items: [0, 1], focus: 0, reach: Infinity, concurrency: 1 })
  run.prefetch.stop()
  await run.answerAll()
  expect(run.order).toEqual([0])
  expect(run.onIdle).not.toHaveBeenCalled()
})
