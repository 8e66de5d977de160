/** Writes the reads of an open disc into the log: each one, the slow ones again, and sums. */
import { logDisc, uidSuffix, type ReadSource } from '../files/disc-log.ts'

/** A read that takes this long is a slow one. */
export const SLOW_MS = 200
const MISSES_PER_SUMMARY = 10
const FILES_PER_BATCH = 32

type Read = { readonly src: ReadSource; readonly ms: number; readonly bytes: number; readonly file: string; readonly series?: string }

export function createReadLog(): (read: Read) => void {
  let hits = 0
  let misses = 0
  let slowMisses = 0
  let missMs = 0
  return ({ src, ms, bytes, file, series }) => {
    logDisc('readEnd', { src, ms, bytes, file, series: uidSuffix(series) })
    if (src === 'ram') return void hits++
    misses++
    missMs += ms
    if (ms >= SLOW_MS) {
      slowMisses++
      logDisc('readFile miss SLOW', { ms, bytes, file, hits, misses })
    }
    if (misses % MISSES_PER_SUMMARY === 0) {
      logDisc('readFile miss batch', { hits, misses, avgMissMs: Math.round(missMs / misses), slowMisses })
    }
  }
}

type BatchLog = {
  /** Call for each file that is read ahead. `isAskedFor` says that a page has begun to wait for a file, which ends the batch. */
  add(bytes: number, isAskedFor: boolean): void
  end(yielded?: boolean): void
}

export function createBatchLog(): BatchLog {
  let files = 0
  let bytes = 0
  let started = performance.now()
  const log: BatchLog = {
    add(size, isAskedFor) {
      files++
      bytes += size
      if (isAskedFor || files === FILES_PER_BATCH) log.end(isAskedFor)
    },
    end(yielded = false) {
      if (files > 0) logDisc('fillBatch', { files, bytes, ms: performance.now() - started, yielded })
      files = 0
      bytes = 0
      started = performance.now()
    },
  }
  return log
}
