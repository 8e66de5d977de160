/** Parses headers in threads of their own, so that a scan holds up neither the windows nor itself. */
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { Worker as Thread } from 'node:worker_threads'
import { parseFileHeader, parseHeaderOfBytes, type HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { unpackResults } from '../../workers/header-parse/packed-results.ts'
import type { ParseReply, ParseRequest } from '../../workers/header-parse/header-worker.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { withinTime } from '../core/time-limit.ts'
import { peekCachedFileBytes } from '../files/read-cache.ts'

type Settings = {
  /** The workers' program. Without it the host parses. */
  readonly script: string
  readonly workers: number
  readonly startTimeoutMs: number
  /** How long a worker may be silent over its files. */
  readonly timeoutMs: number
  readonly onUnavailable: () => void
}

/** Files that one worker parses in one go. */
type Job = {
  readonly files: readonly string[]
  readonly signal?: AbortSignal
  readonly settle: (results: readonly HeaderParseResult[]) => void
  /** A worker was lost over this file or over one beside it: it gets a worker for itself. */
  readonly isRetry?: true
}

type Worker = {
  readonly thread: Thread
  isReady: boolean
  /** Answered in order. The second one saves the worker from waiting for the host. */
  readonly jobs: Job[]
  /** When it began with the job that it works on. */
  since: number
  silence: NodeJS.Timeout
}

const MAX_BATCH = 32
const BATCH_MS = 50
/** Before the first worker is ready, and without workers. */
const HOST_PARSES = 4
/** So many lost workers without one answer in between mean that workers do not work here. */
const MAX_LOSSES = 4
const ABANDONED: HeaderParseResult = { refusal: 'abandoned' }

export type ParsePool = {
  /** Before there is something to parse, so that it need not wait for the workers. */
  start(): void
  /** One worker takes them all: ask for as many at a time as `batchSize` says. */
  parse(files: readonly string[], signal?: AbortSignal): Promise<readonly HeaderParseResult[]>
  /** Follows the pace of the files, so that a cancelled scan leaves no long work behind and a slow one is seen to go on. */
  batchSize(): number
  close(): void
}

export function createParsePool({ script, workers: workerCount, startTimeoutMs, timeoutMs, onUnavailable }: Settings): ParsePool {
  const queue: Job[] = []
  const workers = new Set<Worker>()
  let isOff = workerCount === 0 || !existsSync(script)
  let losses = 0
  let hostParses = 0
  let batchSize = 4

  function parse(files: readonly string[], signal?: AbortSignal): Promise<readonly HeaderParseResult[]> {
    if (files.length === 0) return Promise.resolve([])
    return new Promise((settle) => {
      queue.push({ files, signal, settle })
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
      if (queue[0]?.isRetry && !isOff) return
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
      job.settle(job.files.map(() => ABANDONED))
    }
    return undefined
  }

  function fill(worker: Worker): void {
    const { jobs, thread } = worker
    while (jobs.length < 2 && !jobs[0]?.isRetry) {
      if (queue[0]?.isRetry && jobs.length > 0) return
      const job = takeJob()
      if (!job) return
      jobs.push(job)
      if (jobs.length === 1) listen(worker)
      thread.postMessage(job.files satisfies ParseRequest)
    }
  }

  function startWorker(): void {
    const thread = new Thread(script)
    // The host may end while workers wait.
    thread.unref()
    const lose = (): void => loseWorker(worker)
    const worker: Worker = { thread, isReady: false, jobs: [], since: 0, silence: setTimeout(lose, startTimeoutMs) }
    workers.add(worker)
    thread.on('error', lose)
    thread.on('exit', lose)
    thread.on('message', (reply: ParseReply) => {
      if (!workers.has(worker)) return
      if (reply === 'ready') worker.isReady = true
      else takeReply(worker, unpackResults(reply))
      listen(worker)
      dispatch()
    })
  }

  /** Expects the worker's next answer in time. */
  function listen(worker: Worker): void {
    worker.since = performance.now()
    clearTimeout(worker.silence)
    if (worker.jobs.length > 0) worker.silence = setTimeout(() => loseWorker(worker), timeoutMs)
  }

  function takeReply(worker: Worker, results: readonly HeaderParseResult[]): void {
    losses = 0
    const job = worker.jobs.shift()
    if (!job) return
    const inTime = (job.files.length * BATCH_MS) / (performance.now() - worker.since)
    batchSize = Math.round(Math.min(MAX_BATCH, batchSize * 2, Math.max(1, inTime)))
    job.settle(results)
  }

  /** The worker hangs or has ended. One file of those it had may be to blame: each gets one more try, alone. */
  function loseWorker(worker: Worker): void {
    if (!workers.delete(worker)) return
    clearTimeout(worker.silence)
    void worker.thread.terminate()
    for (const job of worker.jobs.toReversed()) {
      if (job.isRetry) job.settle([ABANDONED])
      else retry(job)
    }
    const neverWorked = !worker.isReady && !hasReadyWorker()
    if (++losses >= MAX_LOSSES || neverWorked) switchOff()
    dispatch()
  }

  function retry({ files, signal, settle }: Job): void {
    const results = files.map((file) => new Promise<HeaderParseResult>((settleOne) => {
      queue.unshift({ files: [file], signal, settle: ([result = ABANDONED]) => settleOne(result), isRetry: true })
    }))
    void Promise.all(results).then(settle)
  }

  function switchOff(): void {
    if (isOff) return
    isOff = true
    onUnavailable()
    for (const worker of workers) loseWorker(worker)
  }

  async function parseInHost({ files, settle }: Job): Promise<void> {
    hostParses++
    const results: HeaderParseResult[] = []
    for (const file of files) results.push(await withinTime(timeoutMs, parseFileHeader(file), ABANDONED))
    settle(results)
    hostParses--
    dispatch()
  }

  return {
    start: dispatch,
    parse,
    batchSize: () => batchSize,
    close() {
      isOff = true
      for (const worker of workers) loseWorker(worker)
    },
  }
}

const pool = createParsePool({
  script: fileURLToPath(new URL('header-parse.js', import.meta.url)),
  // One core is left to the host. Each thread has to warm up by itself, so that more of them gain little.
  workers: process.env.ORVELLE_PARSE_IN_HOST ? 0 : Math.max(1, Math.min(6, availableParallelism() - 1)),
  startTimeoutMs: 20_000,
  timeoutMs: 20_000,
  onUnavailable: () => reportMainIssue('parse_worker_unavailable'),
})

export const startParseWorkers = pool.start
export const parseBatchSize = pool.batchSize

/**
 * The files' headers, or why there are none. Once the signal has fired, what still waits is not parsed; its answer means
 * nothing.
 */
export async function parseHeaders(files: readonly string[], signal?: AbortSignal): Promise<readonly HeaderParseResult[]> {
  const held = files.map(peekCachedFileBytes)
  const read = (await pool.parse(files.filter((_, index) => !held[index]), signal)).values()
  const results = files.map((file, index) => {
    const bytes = held[index]
    return bytes ? parseHeaderOfBytes(file, bytes) : (read.next().value ?? ABANDONED)
  })
  for (const { refusal } of results) {
    if (refusal === 'unreadable') reportMainIssue('slice_read_failed')
    if ((refusal === 'unparsable' || refusal === 'abandoned') && !signal?.aborted) reportMainIssue('instance_parse_failed')
  }
  return results
}
