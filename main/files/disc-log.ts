/** ORVELLE_DISC_LOG=1 writes down which files are read and when, to find out why a disc is slow. */
import { appendFileSync, mkdirSync } from 'node:fs'
import path from 'node:path'
import { OWN_FOLDER, userDataFolder } from '../core/user-data-folder.ts'

const isOn = Boolean(process.env.ORVELLE_DISC_LOG)
let logFile: string | undefined

type Fields = Readonly<Record<string, unknown>>

type DiscEvents = {
  'scanCdMount start': { mountPath: string }
  'scanCdMount access failed': { mountPath: string; ms: number }
  'scanCdMount bootstrap return': { mountPath: string; ms: number; dicomFiles: number; displayable: number; warnings: readonly string[] }
  'scanCdMount error': { mountPath: string; ms: number; err: string }
  'ingest start': { files: number; folder: string; epoch: number }
  fillBatch: { files: number; bytes: number; ms: number; yielded: boolean }
  windowWarm: { series: string; loaded: number; windowSize: number }
  'ingest complete': { files: number; ingested: number }
  'enrich start': { profile: 'default'; files: number; bootstrap: number }
  'enrich complete': { ms: number; files: number; skippedCdReads: number; parsedFiles: number; profile: 'default' }
  readEnd: { src: ReadSource; ms: number; bytes: number; file: string; series: string }
  'readFile miss SLOW': { ms: number; bytes: number; file: string; hits: number; misses: number }
  'readFile miss batch': { hits: number; misses: number; avgMissMs: number; slowMisses: number }
  leftover: { owner: string; series: string }
  interleave: { owner: string; series: string }
}

/** Memory, the copy of a disc's file on the computer's own disk, or the place where the file lies, be that a disc or not. */
export type ReadSource = 'ram' | 'ssd' | 'cd'

export function logDisc<E extends keyof DiscEvents>(event: E, fields: DiscEvents[E] & Fields): void {
  if (!isOn) return
  try {
    if (!logFile) {
      const folder = path.join(userDataFolder(), 'logs', 'cd-perf')
      mkdirSync(folder, OWN_FOLDER)
      logFile = path.join(folder, `session-${Date.now()}.jsonl`)
    }
    appendFileSync(logFile, `${JSON.stringify({ t: Date.now(), event, ...fields })}\n`)
  } catch {
    // A line that cannot be written must not disturb the reading that it is about. The next line begins a new file.
    logFile = undefined
  }
}

/** The end of a series UID. It tells series apart and keeps the lines of the log short. */
export const uidSuffix = (uid = ''): string => uid.slice(-12)
