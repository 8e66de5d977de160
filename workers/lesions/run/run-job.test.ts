/*
 * Runs jobs against a scripted thread in place of the real `Worker`. Each test puts the thread's
 * replies into `answers` before it calls `runJob`, and `ended` counts the threads that were
 * terminated. What the page computes itself comes from the real job, so `figures` can only appear
 * if the thread's result was not used.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { runJob } from './run-job.ts'
import type { JobReply } from './lesion-worker.ts'

const slices = {
  slices: [{ slice: 2, region: { x: 2, y: 2, width: 3, height: 1, runs: [3], startsWithOne: true } }], image: { rows: 9, columns: 9 },
} as const
const figures = { voxels: 3, inner: 3, outer: 8, step: [1, 1, 1] }

let answers: readonly JobReply[] = []
let ended = 0

/** Reports the first answer when it starts, and all others once it has got a job. */
class FakeWorker {
  onmessage: (event: { data: JobReply }) => void = () => {}
  onerror: (event: { message: string }) => void = () => {}
  constructor() {
    // Has to wait for a microtask, for `runJob` sets its handlers after the constructor returns;
    // called at once, the empty ones would swallow the answer.
    queueMicrotask(() => (answers[0] ? this.onmessage({ data: answers[0] }) : this.onerror({ message: '' })))
  }
  postMessage() {
    for (const data of answers.slice(1)) queueMicrotask(() => this.onmessage({ data }))
  }
  terminate() {
    ended += 1
  }
}

beforeEach(() => {
  ended = 0
  vi.stubGlobal('Worker', FakeWorker)
})

test('a thread tells how far it is and what it has found, and ends', async () => {
  answers = [{ type: 'ready' }, { type: 'progress', share: 0.5 }, { type: 'done', result: 'found' }]
  const onProgress = vi.fn()
  expect(await runJob('figures', slices, { onProgress })).toBe('found')
  expect(onProgress.mock.calls).toEqual([[0.5]])
  expect(ended).toBe(1)
})

test('without threads the page does the same work', async () => {
  answers = []
  expect(await runJob('figures', slices)).toEqual(figures)
  // Now the constructor itself throws, where before the thread started and reported an error; both
  // count as no thread.
  vi.stubGlobal('Worker', undefined)
  expect(await runJob('figures', slices)).toEqual(figures)
})

test('what saving a lesion needs is done by the page if its thread fails; other jobs say that they have failed', async () => {
  answers = [{ type: 'ready' }, { type: 'failed', error: new RangeError('no memory') }]
  const warn = vi.spyOn(console, 'warn').mockReturnValue()
  expect(await runJob('figures', slices)).toEqual(figures)
  expect(warn.mock.calls).toEqual([['[volumeMeasure] mask math worker failed (extras); using sync path', new RangeError('no memory')]])
  // `rings` is not among the repeated jobs, so the thread's own error reaches the caller.
  await expect(runJob('rings', slices.slices)).rejects.toThrow('no memory')
  expect(ended).toBe(2)
})

test('a job that is given up says so, and its thread ends', async () => {
  answers = [{ type: 'ready' }]
  const end = new AbortController()
  const running = runJob('figures', slices, { signal: end.signal })
  // The timer fires after the pending microtasks, so the job is already with the thread, which
  // never answers. Although `figures` is a repeated job, an abort is not followed by work in the
  // page.
  setTimeout(() => end.abort())
  await expect(running).rejects.toMatchObject({ name: 'AbortError' })
  expect(ended).toBe(1)
})
