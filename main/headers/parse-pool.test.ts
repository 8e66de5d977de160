import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { rolldown } from 'rolldown'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { makeDicom } from '../../tests/dicom/make-dicom.ts'
import type { HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { createParsePool, nextBatchSize, type ParsePool } from './parse-pool.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'parse-pool-'))
const realWorker = path.join(folder, 'worker.mjs')
const files = Array.from({ length: 40 }, (_, index) => path.join(folder, `IM${index}`))

beforeAll(async () => {
  for (const [index, file] of files.entries()) writeFileSync(file, makeDicom({ InstanceNumber: index }))
  const bundle = await rolldown({ input: 'workers/header-parse/header-worker.ts', platform: 'node' })
  await bundle.write({ file: realWorker })
  await bundle.close()
})
afterAll(() => rmSync(folder, { recursive: true }))

let pool: ParsePool
afterEach(() => pool.close())

const onUnavailable = vi.fn<() => void>()

function startPool(script: string, limits: { workers?: number; startTimeoutMs?: number; timeoutMs?: number } = {}): void {
  onUnavailable.mockClear()
  pool = createParsePool({ script, workers: 1, startTimeoutMs: 10_000, timeoutMs: 10_000, ...limits, onUnavailable })
}

const parseOne = async (file: string): Promise<HeaderParseResult> => (await pool.parse([file]))[0] as HeaderParseResult

/** Waits until the workers parse. Before that the host does, which cannot read the made-up files of the fake workers. */
function untilWorkersAnswer(): Promise<void> {
  return vi.waitFor(async () => expect((await parseOne('first')).instance).toBeDefined(), 10_000)
}

/** A worker that answers every file by its name, except where the body does something else. */
function fakeWorker(body: string): string {
  const script = path.join(folder, `fake-${Math.random()}.mjs`)
  writeFileSync(
    script,
    `import { parentPort } from 'node:worker_threads'
     parentPort.on('message', (files) => {
       for (const file of files) { ${body} }
       parentPort.postMessage(JSON.stringify(files.map((filePath) => ({ instance: { filePath, hasPixelData: false } }))))
     })
     parentPort.postMessage('ready')`,
  )
  return script
}

test('every file gets its own answer, whoever parses it', async () => {
  startPool(realWorker, { workers: 2 })
  const asked = [files.slice(0, 10), files.slice(10, 11), files.slice(11), [], [folder, realWorker]]
  const results = (await Promise.all(asked.map((some) => pool.parse(some)))).flat()
  expect(results.slice(0, 40).map(({ instance }) => instance?.instanceNumber)).toEqual(files.map((_, index) => index))
  expect(results.slice(40)).toEqual([{ refusal: 'unreadable' }, { refusal: 'notDicom' }])
})

test.each([
  ['hangs', 'if (file === "bad") for (;;);', 3000],
  ['ends the worker', 'if (file === "bad") process.exit(1)', 20_000],
])('a file that %s is given up alone; the others are parsed', async (_, body, timeoutMs) => {
  startPool(fakeWorker(body), { timeoutMs })
  await untilWorkersAnswer()
  const results = (await Promise.all([['a', 'b', 'bad'], ['c', 'd']].map((some) => pool.parse(some)))).flat()
  expect(results.map((result) => result.instance?.filePath ?? result.refusal)).toEqual(['a', 'b', 'abandoned', 'c', 'd'])
  expect(onUnavailable).not.toHaveBeenCalled()
})

test.each([
  ['workers that never report', 'setInterval(() => {}, 1000)'],
  ['workers that end at once', ''],
])('%s are given up once, and the host parses', async (_, script) => {
  const broken = path.join(folder, 'broken.mjs')
  writeFileSync(broken, script)
  startPool(broken, { workers: 2, startTimeoutMs: 200 })
  await parseOne(files[0] as string)
  await vi.waitFor(() => expect(onUnavailable).toHaveBeenCalled(), 10_000)
  const results = await pool.parse(files)
  expect(results.every((result) => result.instance)).toBe(true)
  expect(onUnavailable).toHaveBeenCalledTimes(1)
})

test('job after job lost means no more workers until the next scan', async () => {
  startPool(fakeWorker('if (file.startsWith("/")) process.exit(1)'))
  await untilWorkersAnswer()
  await pool.parse(files)
  expect(onUnavailable).toHaveBeenCalledTimes(1)
  expect((await parseOne(files[3] as string)).instance?.instanceNumber).toBe(3)
  pool.start()
  await untilWorkersAnswer()
})

test.each([
  ['grows twofold at most', 4, 4, 1, 8],
  ['grows no further than to 32', 32, 32, 1, 32],
  ['shrinks at once to what takes 50 ms', 32, 32, 400, 4],
  ['is never empty, however slow the disc', 8, 8, 60_000, 1],
])('the next batch %s', (_, before, files, ms, expected) => {
  expect(nextBatchSize(before, files, ms)).toBe(expected)
})

test('what waits for a cancelled scan is not parsed', async () => {
  startPool(realWorker)
  const scan = new AbortController()
  const parses = files.map((file) => pool.parse([file], scan.signal))
  scan.abort()
  // The first few files are being parsed already.
  expect((await Promise.all(parses)).flat().slice(4).every((result) => !result.instance)).toBe(true)
})
