/** Parses headers in threads of their own, so that a scan holds up neither the windows nor itself. */
import { existsSync } from 'node:fs'
import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { parseFileHeader, parseHeaderOfBytes, type HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { reportMainIssue } from '../core/issue-reporter.ts'
import { withinTime } from '../core/time-limit.ts'
import { peekCachedFileBytes } from '../files/read-cache.ts'
import { startParseWorker, type ParseWorker, type WorkerLimits } from './parse-worker.ts'

type Settings = WorkerLimits & {
  /** The path of the program that the workers run. If it is missing, the host parses the headers itself. */
  readonly script: string
  readonly workers: number
  readonly onUnavailable: () => void
}

/** Files that one worker parses in one go. */
type Job = {
  readonly files: readonly string[]
  readonly signal?: AbortSignal
  readonly settle: (results: readonly HeaderParseResult[]) => void
  /** The job holds a single file, which was with a worker when that was lost. It gets a worker for itself. */
  readonly isRetry?: true
}

const FIRST_BATCH = 4
const MAX_BATCH = 32
const BATCH_MS = 50
/** A second job saves the worker from waiting for the host between two. */
const JOBS_PER_WORKER = 2
/** Files that the host parses at the same time, before the first worker is ready or when there are none. */
const HOST_PARSES = 4
/** So many lost workers without one answer in between mean that workers do not work here. */
const MAX_LOSSES = 4
const ABANDONED: HeaderParseResult = { refusal: 'abandoned' }

/** At most twice as many as before, and no more than are parsed in `BATCH_MS` at the pace of the last batch. */
export function nextBatchSize(before: number, files: number, ms: number): number {
  return Math.round(Math.min(MAX_BATCH, before * 2, Math.max(1, (files * BATCH_MS) / ms)))
}

export type ParsePool = {
  /** Call when a scan is about to begin: it need not wait for the first worker then. */
  start(): void
  /** One worker takes them all: ask for as many at a time as `batchSize` says. */
  parse(files: readonly string[], signal?: AbortSignal): Promise<readonly HeaderParseResult[]>
  /** Follows the pace of the files, so that a cancelled scan leaves no long work behind and a slow one is seen to go on. */
  batchSize(): number
  close(): void
}

export function createParsePool({ script, workers: workerCount, onUnavailable, ...limits }: Settings): ParsePool {
  const queue: Job[] = []
  const workers = new Set<ParseWorker<Job>>()
  let isOff = workerCount === 0 || !existsSync(script)
  let hasWorked = false
  let losses = 0
  let hostParses = 0
  let batchSize = FIRST_BATCH

  function parse(files: readonly string[], signal?: AbortSignal): Promise<readonly HeaderParseResult[]> {
    if (files.length === 0) return Promise.resolve([])
    return new Promise((settle) => {
      queue.push({ files, signal, settle })
      dispatch()
    })
  }

  function dispatch(): void {
    for (const worker of workers) if (worker.isReady) fill(worker)
    const isStarting = [...workers].some((worker) => !worker.isReady)
    // The first waits for work. Starting a thread takes a core, so each further one waits until those before it have too much.
    if (!isOff && workers.size < workerCount && !isStarting && (workers.size === 0 || queue.length > 0)) startWorker()
    if (hasReadyWorker()) return
    while (hostParses < HOST_PARSES) {
      // A file that may have ended a worker could end the host as well.
      if (queue[0]?.isRetry && !isOff) return
      const job = takeJob()
      if (!job) break
      void parseInHost(job)
    }
  }

  const hasReadyWorker = () => [...workers].some(({ isReady }) => isReady)

  function takeJob(): Job | undefined {
    for (let job = queue.shift(); job; job = queue.shift()) {
      if (!job.signal?.aborted) return job
      job.settle(job.files.map(() => ABANDONED))
    }
    return undefined
  }

  function fill(worker: ParseWorker<Job>): void {
    while (worker.jobs.length < JOBS_PER_WORKER && !worker.jobs[0]?.isRetry) {
      if (queue[0]?.isRetry && worker.jobs.length > 0) return
      const job = takeJob()
      if (!job) return
      worker.give(job)
    }
  }

  function startWorker(): void {
    const worker = startParseWorker<Job>(script, limits, {
      onReady: dispatch,
      onResults(job, results, ms) {
        losses = 0
        hasWorked = true
        batchSize = nextBatchSize(batchSize, job.files.length, ms)
        job.settle(results)
        dispatch()
      },
      onLost(unanswered) {
        workers.delete(worker)
        for (const job of unanswered.toReversed()) {
          if (job.isRetry) job.settle([ABANDONED])
          else retry(job)
        }
        const neverWorked = !worker.isReady && !hasReadyWorker()
        if (++losses >= MAX_LOSSES || neverWorked) switchOff()
        dispatch()
      },
    })
    workers.add(worker)
  }

  /** One of the job's files may be to blame for the loss of its worker, so each is tried once more by itself. */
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
    for (const worker of workers) worker.giveUp()
  }

  async function parseInHost({ files, settle }: Job): Promise<void> {
    hostParses++
    const results: HeaderParseResult[] = []
    for (const file of files) results.push(await withinTime(limits.timeoutMs, parseFileHeader(file), ABANDONED))
    settle(results)
    hostParses--
    dispatch()
  }

  return {
    start() {
      // In the cloud each file may take a second, whatever the pace of the last folder.
      batchSize = FIRST_BATCH
      // Workers that once worked were lost to files that never answered, as on a share that was gone for a minute.
      if (hasWorked) isOff = false
      losses = 0
      dispatch()
    },
    parse,
    batchSize: () => batchSize,
    close() {
      isOff = true
      for (const worker of workers) worker.giveUp()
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

/** The files' headers, or why there are none. Files that still wait when the signal fires are not parsed: ignore their results. */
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
