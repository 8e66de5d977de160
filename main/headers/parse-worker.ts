/** One thread that parses headers. It is given up when it ends or hangs, so that no file can hold up a scan. */
import { Worker } from 'node:worker_threads'
import type { ParseReply, ParseRequest } from '../../workers/header-parse/header-worker.ts'
import { unpackResults } from '../../workers/header-parse/packed-results.ts'
import type { HeaderParseResult } from '../../workers/header-parse/parse-file.ts'

export type WorkerLimits = {
  readonly startTimeoutMs: number
  /** How long a worker may be silent over its files. */
  readonly timeoutMs: number
}

type WorkerEvents<Job> = {
  onReady(): void
  /** The job's results, and how long the worker took for it. */
  onResults(job: Job, results: readonly HeaderParseResult[], ms: number): void
  /** Once, with the jobs that it has not answered. No other event follows. */
  onLost(unanswered: readonly Job[]): void
}

export type ParseWorker<Job> = {
  readonly isReady: boolean
  /** The jobs that the thread has not answered yet. It answers the first one first. */
  readonly jobs: readonly Job[]
  give(job: Job): void
  /** Ends the thread and reports it as lost. */
  giveUp(): void
}

export function startParseWorker<Job extends { readonly files: ParseRequest }>(
  script: string,
  { startTimeoutMs, timeoutMs }: WorkerLimits,
  { onReady, onResults, onLost }: WorkerEvents<Job>,
): ParseWorker<Job> {
  const thread = new Worker(script)
  // A waiting thread does not keep the host from ending.
  thread.unref()
  const jobs: Job[] = []
  let isReady = false
  let isLost = false
  let jobStarted = 0
  let silence = setTimeout(giveUp, startTimeoutMs)

  function giveUp(): void {
    if (isLost) return
    isLost = true
    clearTimeout(silence)
    void thread.terminate()
    onLost(jobs)
  }

  function expectAnswer(): void {
    jobStarted = performance.now()
    clearTimeout(silence)
    if (jobs.length > 0) silence = setTimeout(giveUp, timeoutMs)
  }

  thread.on('error', giveUp)
  thread.on('exit', giveUp)
  thread.on('message', (reply: ParseReply) => {
    if (isLost) return
    const ms = performance.now() - jobStarted
    const job = reply === 'ready' ? undefined : jobs.shift()
    expectAnswer()
    if (job) return onResults(job, unpackResults(reply), ms)
    isReady = true
    onReady()
  })

  return {
    get isReady() {
      return isReady
    },
    jobs,
    give(job) {
      jobs.push(job)
      if (jobs.length === 1) expectAnswer()
      thread.postMessage(job.files satisfies ParseRequest)
    },
    giveUp,
  }
}
