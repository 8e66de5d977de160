/**
 * Keeps copies of lesions that the user has not saved yet, one file for each study. They outlive a crash and the end of the session.
 * The files exist only as long as there are such lesions.
 */
import { rm } from 'node:fs/promises'
import path from 'node:path'
import type { UnsavedChange, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { isPlainRecord } from '#shared/plain-record.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { retryWhileBusy } from '../core/retry-while-busy.ts'
import { userDataFolder } from '../core/user-data-folder.ts'
import { readStoreFile, removeUnfinishedSaves, SCHEMA_VERSION, writeStoreFile } from './store-file.ts'
import { fileNameOf, parseOwner, splitByOwner, withOwner, type LesionOwner } from './lesion-owner.ts'
import { parseResultId, parseVolumeResult } from './volume-result.ts'
import { writerLock } from './writer-lock.ts'

const storeFolder = () => path.join(userDataFolder(), 'unsaved-lesions')
const inLine = writerLock(storeFolder)

const studyFile = (owner: LesionOwner) => path.join(storeFolder(), fileNameOf(owner))

const parseAll = <T>(values: unknown, parse: (value: unknown) => T | undefined): T[] =>
  Array.isArray(values) ? values.map(parse).filter((value) => value !== undefined) : []

/** A file that cannot be understood holds nothing that the user has saved, so it counts as none. */
async function readCopies(owner: LesionOwner): Promise<readonly VolumeResultRecord[]> {
  const stored = await readStoreFile(studyFile(owner))
  return stored.state === 'read' ? parseAll(stored.json.results, parseVolumeResult) : []
}

async function changeCopies(owner: LesionOwner, { kept, ended }: UnsavedChange): Promise<void> {
  const gone = new Set([...ended, ...kept.map(({ id }) => id)])
  const results = [...(await readCopies(owner)).filter(({ id }) => !gone.has(id)), ...kept.map((copy) => withOwner(owner, copy))]
  if (results.length === 0) await retryWhileBusy(() => rm(studyFile(owner), { force: true }))
  else await writeStoreFile(studyFile(owner), JSON.stringify({ schemaVersion: SCHEMA_VERSION, results }))
}

export function registerUnsavedRequests() {
  return handle({
    'volumeMeasure:loadUnsaved': async (study) => {
      const owner = parseOwner(study)
      return owner ? inLine(async () => splitByOwner(owner, await readCopies(owner)).own) : []
    },
    'volumeMeasure:keepUnsaved': async (study, change) => {
      const owner = parseOwner(study)
      if (!owner || !isPlainRecord(change)) return
      const isAllowed = localDataGuard()
      const parsed = { kept: parseAll(change.kept, parseVolumeResult), ended: parseAll(change.ended, parseResultId) }
      // Nothing that the user has made may get lost without a word.
      if (Array.isArray(change.kept) && parsed.kept.length < change.kept.length) throw new Error('INVALID_LESION')
      await inLine(async () => isAllowed() && changeCopies(owner, parsed))
    },
  })
}

/** Call at start-up and at the end of the program. It also waits until everything asked for before has been written. */
export const tidyUnsavedStore = () => inLine(() => removeUnfinishedSaves(storeFolder()))

export const clearUnsavedStore = () => inLine(() => rm(storeFolder(), { recursive: true, force: true, maxRetries: 5 }))
