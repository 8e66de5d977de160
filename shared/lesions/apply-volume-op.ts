/**
 * Applies a change to the saved lesions of a study. The host stores the outcome; the page shows it before the host has
 * answered.
 */
import type { KnownFile, VolumeMeasurementsLoad, VolumeStoreOp } from './volume-records.ts'

export const MAX_STUDY_RESULTS = 64

export type StudyResults = Pick<VolumeMeasurementsLoad, 'remember' | 'results'>

/** Tells whether the file has other content than a page takes it to have. What was deleted since can be saved again. */
export const hasChangedSince = (known: KnownFile, { remember, results }: StudyResults): boolean =>
  known.remember !== remember || known.versions.some(({ id, createdAt, name }) =>
    results.some((result) => result.id === id && (result.createdAt !== createdAt || result.name !== name)))

/** Makes a change to the saved lesions of a study. Answers undefined when they do not allow it. */
export function applyVolumeOp({ remember, results }: StudyResults, op: VolumeStoreOp): StudyResults | undefined {
  switch (op.type) {
    case 'upsertMany': {
      const ids = new Set(op.records.map(({ id }) => id))
      const next = [...results.filter(({ id }) => !ids.has(id)), ...op.records]
      return next.length <= MAX_STUDY_RESULTS ? { remember, results: next } : undefined
    }
    case 'remove':
      return { remember, results: results.filter(({ id }) => id !== op.id) }
    case 'rename':
      if (!results.some(({ id }) => id === op.id)) return undefined
      return { remember, results: results.map((result) => (result.id === op.id ? { ...result, name: op.name } : result)) }
    case 'setRemember':
      return { remember: op.remember, results }
    case 'forgetAll':
      return { remember, results: [] }
  }
}
