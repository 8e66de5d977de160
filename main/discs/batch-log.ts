/** Writes into the log how the files of a disc are read ahead: so many together, until a page asks for one. */
import { logDisc } from '../files/disc-log.ts'

const FILES_PER_BATCH = 32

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
