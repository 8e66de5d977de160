/** Stores lesion results, one file for each study. */
import { rm } from 'node:fs/promises'
import path from 'node:path'
import { applyVolumeOp, hasChangedSince, MAX_STUDY_RESULTS } from '#shared/lesions/apply-volume-op.ts'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import { isPlainRecord } from '#shared/plain-record.ts'
import type { VolumeMeasurementsLoad, VolumeResultRecord, VolumeStoreOp, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { userDataFolder } from '../core/user-data-folder.ts'
import { readStoreFile, removeUnfinishedSaves, SCHEMA_VERSION, setAside, writeStoreFile } from './store-file.ts'
import { fileNameOf, splitByOwner, withOwner, type LesionOwner } from './lesion-owner.ts'
import { parseKnownFile, parseResultId, parseText, parseVolumeResult } from './volume-result.ts'
import { writerLock } from './writer-lock.ts'

const MAX_STUDY_BYTES = 5 * 1024 * 1024

const storeFolder = () => path.join(userDataFolder(), 'volume-measurements')
const inLine = writerLock(storeFolder)

const studyFile = (owner: LesionOwner) => path.join(storeFolder(), fileNameOf(owner))

type StoredStudy = VolumeMeasurementsLoad & {
  /** Lesions of other patients in the same file. */
  readonly others: readonly VolumeResultRecord[]
  /** The file holds more than these results, so it is copied before it is overwritten. */
  readonly hasMore: boolean
}

export function emptyLoad(notice: VolumeMeasurementsLoad['notice']): VolumeMeasurementsLoad {
  return { remember: true, results: [], notice }
}

/** Reads the saved lesions of a study. Fails when their file exists but cannot be read. */
async function readStudy(owner: LesionOwner): Promise<StoredStudy> {
  const stored = await readStoreFile(studyFile(owner), MAX_STUDY_BYTES)
  const without = (notice: VolumeMeasurementsLoad['notice']): StoredStudy => ({ ...emptyLoad(notice), others: [], hasMore: notice !== 'missing' })
  if (stored.state === 'missing' || stored.state === 'newer') return without(stored.state)
  if (stored.state !== 'read') return without('corrupt')

  const { schemaVersion, studyInstanceUID, remember, results } = stored.json
  if (schemaVersion !== SCHEMA_VERSION) return without('old_schema')
  const isForeign = typeof studyInstanceUID === 'string' && studyInstanceUID !== owner.studyUID
  if (isForeign || !Array.isArray(results)) return without('corrupt')
  const valid = results.map(parseVolumeResult).filter((result) => result !== undefined)
  if (results.length > 0 && valid.length === 0) return without('corrupt')
  const { own, others } = splitByOwner(owner, valid)
  const listed = own.slice(0, MAX_STUDY_RESULTS)
  return { remember: remember !== false, results: listed, notice: null, others, hasMore: listed.length + others.length < results.length }
}

export function loadVolumeMeasurements(owner: LesionOwner): Promise<VolumeMeasurementsLoad> {
  return inLine(async () => {
    try {
      const { remember, results, notice } = await readStudy(owner)
      return { remember, results, notice }
    } catch (error) {
      console.error('[volume-store] a study could not be read:', (error as NodeJS.ErrnoException).code)
      return emptyLoad('corrupt')
    }
  })
}

/** The operation, or undefined when any part of it is not valid. */
export function parseVolumeStoreOp(value: unknown): VolumeStoreOp | undefined {
  if (!isPlainRecord(value)) return undefined
  switch (value.type) {
    case 'upsertMany': {
      if (!Array.isArray(value.records) || value.records.length > MAX_STUDY_RESULTS) return undefined
      const records = value.records.map(parseVolumeResult).filter((record) => record !== undefined)
      const known = parseKnownFile(value.known)
      if (records.length < value.records.length || (value.known !== undefined && !known)) return undefined
      return { type: 'upsertMany', records, ...(known && { known }) }
    }
    case 'remove': {
      const id = parseResultId(value.id)
      return id === undefined ? undefined : { type: 'remove', id }
    }
    case 'rename': {
      const id = parseResultId(value.id)
      const name = parseText(value.name, MAX_RESULT_NAME_CHARS)
      return id === undefined || name === undefined ? undefined : { type: 'rename', id, name }
    }
    case 'setRemember':
      return typeof value.remember === 'boolean' ? { type: 'setRemember', remember: value.remember } : undefined
    case 'forgetAll':
      return { type: 'forgetAll' }
    default:
      return undefined
  }
}

export async function applyVolumeMeasurementsOp(owner: LesionOwner, given: VolumeStoreOp): Promise<VolumeStoreReply> {
  const op = given.type === 'upsertMany' ? { ...given, records: given.records.map((record) => withOwner(owner, record)) } : given
  try {
    return await inLine(async (): Promise<VolumeStoreReply> => {
      const stored = await readStudy(owner)
      if (stored.notice === 'newer') return { ok: false, code: 'newer' }
      if (op.type === 'upsertMany' && op.known && hasChangedSince(op.known, stored)) return { ok: false, code: 'changed' }
      const next = applyVolumeOp(stored, op)
      if (!next) return { ok: false, code: 'invalid' }
      const content = { ...next, results: [...next.results, ...stored.others] }
      const text = JSON.stringify({ schemaVersion: SCHEMA_VERSION, studyInstanceUID: owner.studyUID, ...content })
      if (Buffer.byteLength(text) > MAX_STUDY_BYTES) {
        return { ok: false, code: 'too_large', message: `Study measurements exceed ${MAX_STUDY_BYTES} bytes` }
      }
      if (stored.hasMore) await setAside(studyFile(owner))
      await writeStoreFile(studyFile(owner), text, `${studyFile(owner)}.tmp-${process.pid}-${crypto.randomUUID()}`)
      return { ok: true, ...next }
    })
  } catch (error) {
    return { ok: false, code: 'write_failed', message: (error as Error).message || 'write failed' }
  }
}

/** Call at start-up and at the end of the program. It also waits until everything asked for before has been written. */
export const tidyVolumeMeasurementsStore = () => inLine(() => removeUnfinishedSaves(storeFolder()))

export function clearVolumeMeasurementsStore(): Promise<void> {
  return inLine(() => rm(storeFolder(), { recursive: true, force: true, maxRetries: 5 }))
}
