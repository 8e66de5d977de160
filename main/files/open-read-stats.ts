/** How fast the files of the open source came: figures for the pages, and each read in the log. */
import type { OpenReadStats } from '#shared/studies/scan-records.ts'
import { perWindow } from '../core/window-scope.ts'
import { logDisc, uidSuffix, type ReadSource } from './disc-log.ts'

/** A read that takes this long is a slow one. */
export const SLOW_MS = 200
const MISSES_PER_SUMMARY = 10

type FileRead = { readonly src: ReadSource; readonly ms: number; readonly bytes: number; readonly file: string; readonly series?: string }

const NOTHING_READ = { bytes: 0, ms: 0, hits: 0, misses: 0, slowMisses: 0 }

const stats = perWindow(() => ({ ...NOTHING_READ }))

export function openReadStats(): OpenReadStats {
  const { bytes, ms, hits, misses } = stats()
  return { bytes, ms, hits, misses, cacheWarm: hits > 0 && misses === 0 }
}

export function resetOpenReadStats(): void {
  Object.assign(stats(), NOTHING_READ)
}

/** Call for each whole file that a page gets, and for each that is read ahead from a disc. */
export function noteFileRead({ src, ms, bytes, file, series }: FileRead): void {
  logDisc('readEnd', { src, ms, bytes, file, series: uidSuffix(series) })
  const own = stats()
  own.bytes += bytes
  if (src === 'ram') return void own.hits++
  own.ms += ms
  own.misses++
  const { hits, misses } = own
  if (ms >= SLOW_MS) {
    own.slowMisses++
    logDisc('readFile miss SLOW', { ms, bytes, file, hits, misses })
  }
  if (misses % MISSES_PER_SUMMARY === 0) {
    logDisc('readFile miss batch', { hits, misses, avgMissMs: Math.round(own.ms / misses), slowMisses: own.slowMisses })
  }
}
