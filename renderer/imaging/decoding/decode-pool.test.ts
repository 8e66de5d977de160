import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { FrameTask } from './decode-frame.ts'

/** What becomes of each decoder that is started, in turn; the last one's fate is that of all after it. */
type Fate = 'works' | 'is lost' | 'cannot start'

let fates: Fate[]
let started: number

class FakeWorker {
  onmessage?: (event: { data: unknown }) => void
  onerror?: (event: { message: string }) => void

  constructor() {
    const fate = fates[Math.min(started++, fates.length - 1)]
    if (fate === 'works') setTimeout(() => this.onmessage?.({ data: 'ready' }))
    if (fate === 'cannot start') setTimeout(() => this.onerror?.({ message: 'no' }))
  }

  postMessage(): void {
    setTimeout(() => this.onmessage?.({ data: { frame: 'picture' } }))
  }

  terminate(): void {}
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
  vi.stubGlobal('Worker', FakeWorker)
  vi.stubGlobal('navigator', { hardwareConcurrency: 8 })
  started = 0
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each<readonly [answer: string, fates: Fate[]]>([
  ['picture', ['works']],
  ['picture', ['is lost', 'works']],
  ['picture', ['cannot start', 'is lost', 'works']],
  ['No decoder could be started', ['cannot start']],
])('%s where a decoder %j', async (answer, ofDecoders) => {
  fates = ofDecoders
  const { decodeBeside } = await import('./decode-pool.ts')
  const images = [1, 2, 3].map(() => decodeBeside({ bytes: new Uint8Array(2) } as FrameTask).catch((error: Error) => error.message))
  await vi.runAllTimersAsync()
  expect(await Promise.all(images)).toEqual([answer, answer, answer])
})
