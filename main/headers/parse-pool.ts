/** Parses headers in threads of their own, so that a scan holds up neither the windows nor itself. */
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { Worker as Thread } from 'node:worker_threads'
import { parseFileHeader, parseHeaderOfBytes, type HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { unpackResults } from '../../workers/header-parse/packed-results.ts'
import type { ParseReply, ParseRequest } from '../../workers/header-parse/worker.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { withinTime } from '../core/time-limit.ts'
import { peekCachedFileBytes } from '../files/read-cache.ts'

/** A scan keeps the workers busy with as many parses as this at a time; more only wait. */
export const PARSE_LANES = 256

type ParseOptions = {
  /** Once it has fired, what still waits is not parsed; its answer means nothing. */
  readonly signal?: AbortSignal
}

type Settings = {
  /** The workers' program. Without it the host parses. */
  readonly script: string
  readonly workers: number
  readonly startTimeoutMs: number
  /** How long a worker may be silent over its files. */
  readonly timeoutMs: number
  readonly onUnavailable: () => void
}

type Job = {
  readonly filePath: string
  readonly order?: number
  readonly signal?: AbortSignal
  readonly settle: (result: HeaderParseResult) => void
  /** A worker was lost over it or over a file beside it: it gets a worker for itself. */
  retried: boolean
}

type Worker = {
  readonly thread: Thread
  isReady: boolean
  /** Answered in order. The second one saves the worker from waiting for the host. */
  readonly batches: Job[][]
  /** Follows the pace of the files, so that a cancelled scan leaves no long work behind. */
  batchSize: number
  /** When it began with the batch that it works on. */
  since: number
  silence: NodeJS.Timeout
}

const MAX_BATCH = 32
const BATCH_MS = 50
/** Before the first worker is ready, and without workers. */
const HOST_PARSES = 4
/** So many lost workers without one answer in between mean that workers do not work here. */
const MAX_LOSSES = 4

export type ParsePool = {
  /** Before there is something to parse, so that it need not wait for the workers. */
  start(): void
  parse(filePath: string, order?: number, signal?: AbortSignal): Promise<HeaderParseResult>
  close(): void
}

export function createParsePool({ script, workers: workerCount, startTimeoutMs, timeoutMs, onUnavailable }: Settings): ParsePool {
  const queue: Job[] = []
  const workers = new Set<Worker>()
  let isOff = workerCount === 0 || !existsSync(script)
  let losses = 0
  let hostParses = 0
  let isScheduled = false

  function parse(filePath: string, order?: number, signal?: AbortSignal): Promise<HeaderParseResult> {
    return new Promise((settle) => {
      queue.push({ filePath, order, signal, settle, retried: false })
      scheduleDispatch()
    })
  }

  /** Callers ask for many files in one turn, also as soon as they are answered: these leave together. */
  function scheduleDispatch(): void {
    if (isScheduled) return
    isScheduled = true
    setImmediate(() => {
      isScheduled = false
      dispatch()
    })
  }

  function dispatch(): void {
    // Starting a thread takes a core, so each waits for the one before it.
    if (!isOff && workers.size < workerCount && !isWorkerStarting()) startWorker()
    for (const worker of workers) if (worker.isReady) fill(worker)
    if (hasReadyWorker()) return
    while (hostParses < HOST_PARSES) {
      // What may have ended a worker must not end the host.
      if (queue[0]?.retried && !isOff) return
      const job = takeJob()
      if (!job) break
      void parseInHost(job)
    }
  }

  function hasReadyWorker(): boolean {
    for (const worker of workers) if (worker.isReady) return true
    return false
  }

  function isWorkerStarting(): boolean {
    for (const worker of workers) if (!worker.isReady) return true
    return false
  }

  function takeJob(): Job | undefined {
    for (let job = queue.shift(); job; job = queue.shift()) {
      if (!job.signal?.aborted) return job
      job.settle({ refusal: 'abandoned' })
    }
    return undefined
  }

  function fill(worker: Worker): void {
    while (worker.batches.length < 2 && !worker.batches[0]?.[0]?.retried) {
      if (queue[0]?.retried && worker.batches.length > 0) return
      const batch: Job[] = []
      const size = queue[0]?.retried ? 1 : worker.batchSize
      while (batch.length < size) {
        const job = takeJob()
        if (!job) break
        batch.push(job)
      }
      if (batch.length === 0) return
      worker.batches.push(batch)
      if (worker.batches.length === 1) listen(worker)
      worker.thread.postMessage(batch.map(({ filePath, order }) => [filePath, order]) satisfies ParseRequest)
    }
  }

  function startWorker(): void {
    const thread = new Thread(script)
    // The host may end while workers wait.
    thread.unref()
    const lose = (): void => loseWorker(worker)
    const worker: Worker = { thread, isReady: false, batches: [], batchSize: 4, since: 0, silence: setTimeout(lose, startTimeoutMs) }
    workers.add(worker)
    thread.on('error', lose)
    thread.on('exit', lose)
    thread.on('message', (reply: ParseReply) => {
      if (!workers.has(worker)) return
      if (reply === 'ready') worker.isReady = true
      else takeReply(worker, unpackResults(reply))
      listen(worker)
      scheduleDispatch()
    })
  }

  /** Expects the worker's next answer in time. */
  function listen(worker: Worker): void {
    worker.since = performance.now()
    clearTimeout(worker.silence)
    if (worker.batches.length > 0) worker.silence = setTimeout(() => loseWorker(worker), timeoutMs)
  }

  function takeReply(worker: Worker, results: readonly HeaderParseResult[]): void {
    losses = 0
    const pace = BATCH_MS / (performance.now() - worker.since)
    worker.batchSize = Math.round(Math.min(MAX_BATCH, worker.batchSize * 2, Math.max(1, worker.batchSize * pace)))
    const batch = worker.batches.shift() ?? []
    for (const [index, job] of batch.entries()) job.settle(results[index] ?? { refusal: 'abandoned' })
  }

  /** The worker hangs or has ended. One file of those it had may be to blame: each gets one more try, alone. */
  function loseWorker(worker: Worker): void {
    if (!workers.delete(worker)) return
    clearTimeout(worker.silence)
    void worker.thread.terminate()
    for (const job of worker.batches.flat().toReversed()) {
      if (job.retried) job.settle({ refusal: 'abandoned' })
      else queue.unshift({ ...job, retried: true })
    }
    const neverWorked = !worker.isReady && !hasReadyWorker()
    if (++losses >= MAX_LOSSES || neverWorked) switchOff()
    scheduleDispatch()
  }

  function switchOff(): void {
    if (isOff) return
    isOff = true
    onUnavailable()
    for (const worker of workers) loseWorker(worker)
  }

  async function parseInHost(job: Job): Promise<void> {
    hostParses++
    job.settle(await withinTime(timeoutMs, parseFileHeader(job.filePath, job.order), { refusal: 'abandoned' }))
    hostParses--
    scheduleDispatch()
  }

  return {
    start: scheduleDispatch,
    parse,
    close() {
      isOff = true
      for (const worker of workers) loseWorker(worker)
    },
  }
}

const pool = createParsePool({
  script: fileURLToPath(new URL('header-parse.js', import.meta.url)),
  // One core is left to the host, which can hardly keep more than four workers busy.
  workers: process.env.ORVELLE_PARSE_IN_HOST ? 0 : Math.max(1, Math.min(4, availableParallelism() - 1)),
  startTimeoutMs: 20_000,
  timeoutMs: 20_000,
  onUnavailable: () => reportMainIssue('parse_worker_unavailable'),
})

export const startParseWorkers = pool.start

/** The file's header, or why there is none. */
export async function parseHeader(filePath: string, directoryRecordOrder?: number, options: ParseOptions = {}): Promise<HeaderParseResult> {
  const held = peekCachedFileBytes(filePath)
  const result = held
    ? parseHeaderOfBytes(filePath, held, directoryRecordOrder)
    : await pool.parse(filePath, directoryRecordOrder, options.signal)
  if (result.refusal === 'unreadable') reportMainIssue('slice_read_failed')
  if ((result.refusal === 'unparsable' || result.refusal === 'abandoned') && !options.signal?.aborted) {
    reportMainIssue('instance_parse_failed')
  }
  return result
}
