import { afterEach, beforeEach, expect, it, vi } from 'vitest'

/** What becomes of each decoder that is started, one after the other. The last fate is that of all further decoders. */
type Fate = 'works' | 'is lost' | 'cannot start' | 'falls silent' | 'needs 8 s'

let fates: Fate[]
let started: number
let running: Set<FakeWorker>
let now: () => number

class FakeWorker {
  onmessage?: ((event: { data: unknown }) => void) | null
  onerror?: ((event: { message: string }) => void) | null
  readonly fate = fates[Math.min(started++, fates.length - 1)]

  constructor() {
    running.add(this)
    if (this.fate === 'cannot start') setTimeout(() => this.onerror?.({ message: 'no' }))
    else if (this.fate !== 'is lost') this.say('ready')
  }

  say(data: unknown, ms = 0): void {
    setTimeout(() => running.has(this) && this.onmessage?.({ data }), ms)
  }

  postMessage({ bytes }: { bytes: Uint8Array }, transfer: ArrayBuffer[]): void {
    structuredClone(bytes, { transfer })
    if (this.fate !== 'falls silent') this.say({ frame: 'picture' }, this.fate === 'needs 8 s' ? 8000 : 0)
  }

  terminate(): void {
    running.delete(this)
  }
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.resetModules()
  vi.stubGlobal('Worker', FakeWorker)
  vi.stubGlobal('navigator', { hardwareConcurrency: 8 })
  started = 0
  running = new Set()
  const start = Date.now()
  now = () => Math.round((Date.now() - start) / 1000)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const layoutOf = (megabytes: number) => ({ rows: 1000, columns: 1000 * megabytes, samplesPerPixel: 1, bitsAllocated: 8 })

/** Answers what came of each image, and after how many seconds. */
async function decode(images: number, { megabytes = 0.5, copyBytes = () => ({ bytes: new Uint8Array(2) }) } = {}) {
  const { decodeBeside } = await import('./decode-pool.ts')
  const answers = Array.from({ length: images }, () =>
    decodeBeside({ compression: 'RLE', layout: layoutOf(megabytes) } as never, copyBytes).then(
      (frame) => [frame, now()],
      ({ message, reason }: { message: string; reason?: string }) => [reason ?? message, now()],
    ))
  await vi.runAllTimersAsync()
  return Promise.all(answers)
}

it.each<readonly [answer: string, seconds: number, fates: Fate[]]>([
  ['picture', 0, ['works']],
  ['picture', 5, ['is lost', 'is lost', 'is lost', 'works']],
  ['picture', 5, ['cannot start', 'is lost', 'is lost', 'is lost', 'works']],
  ['No decoder could be started', 0, ['cannot start']],
  ['picture', 5, ['falls silent', 'falls silent', 'falls silent', 'works']],
  ['late', 25, ['falls silent']],
  ['picture', 8, ['needs 8 s']],
  ['picture', 8, ['needs 8 s', 'needs 8 s', 'needs 8 s', 'cannot start']],
  ['late', 25, ['falls silent', 'falls silent', 'falls silent', 'cannot start']],
])('%s after %i s where a decoder %j', async (answer, seconds, ofDecoders) => {
  fates = ofDecoders
  expect(await decode(3)).toEqual([[answer, seconds], [answer, seconds], [answer, seconds]])
})

it('ends every decoder that was silent, and goes on with as many as before', async () => {
  fates = [...Array<Fate>(4).fill('falls silent'), 'works']
  expect(await decode(20)).toEqual(Array.from({ length: 20 }, () => ['picture', 5]))
  expect(Array.from(running, ({ fate }) => fate)).toEqual(Array(4).fill('works'))
  expect(await decode(20)).toEqual(Array.from({ length: 20 }, () => ['picture', 5]))
  expect(started).toBe(8)
})

it('copies the bytes of a frame for a second decoder only once the first one is late, which a large frame is not soon', async () => {
  fates = ['needs 8 s']
  const copyBytes = vi.fn(() => ({ bytes: new Uint8Array(2) }))
  expect(await decode(1, { megabytes: 512, copyBytes })).toEqual([['picture', 8]])
  expect(copyBytes).toHaveBeenCalledTimes(1)
  expect(await decode(1, { copyBytes })).toEqual([['picture', 16]])
  expect(copyBytes).toHaveBeenCalledTimes(3)
})

it('keeps the decoder of a frame whose bytes are not there', async () => {
  fates = ['works']
  const copyBytes = () => {
    throw new Error('not whole')
  }
  expect(await decode(2, { copyBytes })).toEqual([['not whole', 0], ['not whole', 0]])
  expect(await decode(2)).toEqual([['picture', 0], ['picture', 0]])
  expect(started).toBe(2)
})
