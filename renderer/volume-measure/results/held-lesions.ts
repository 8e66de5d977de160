/** Lesions that were saved while storing was off. They are on screen only until the user allows storing again. */
import type { LesionVersion, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import { freeColor } from '../../lesions/index.ts'

export type HeldLesion = {
  readonly record: VolumeResultRecord
  /** The version in the study's file that the user has changed, unless the lesion is new. */
  readonly replaces?: LesionVersion
}

export const versionOf = ({ id, createdAt, name }: LesionVersion): LesionVersion => ({ id, createdAt, name })

/** Replaces earlier versions of the same lesions. `replaced` has the versions that the user has changed. */
export function withHeld(held: readonly HeldLesion[], records: readonly VolumeResultRecord[], replaced: readonly LesionVersion[]): readonly HeldLesion[] {
  const added = records.map((record): HeldLesion => {
    const before = held.find((each) => each.record.id === record.id)
    // If an earlier version is held already, the one in the file is still that which the user began with.
    const replaces = before ? before.replaces : replaced.find(({ id }) => id === record.id)
    return { record, ...(replaces && { replaces }) }
  })
  return [...held.filter(({ record }) => records.every(({ id }) => id !== record.id)), ...added]
}

/** Answers what is still held after some lesions have been written. The user may have saved newer versions of them meanwhile. */
export const afterWriting = (held: readonly HeldLesion[], written: readonly HeldLesion[]): readonly HeldLesion[] =>
  held.filter((each) => !written.includes(each)).map((each) => {
    const before = written.find(({ record }) => record.id === each.record.id)
    return before ? { ...each, replaces: versionOf(before.record) } : each
  })

function freeName(name: string, taken: readonly string[]): string {
  for (let n = 2; ; n++) {
    const next = `${name.slice(0, MAX_RESULT_NAME_CHARS - 5)} (${n})`
    if (!taken.includes(next)) return next
  }
}

/**
 * Another window may have stored other versions of these lesions since. Each version has slices that the other one lacks, so
 * the one that is held here becomes a lesion of its own.
 */
export function besideStored(held: readonly HeldLesion[], stored: readonly VolumeResultRecord[]): readonly HeldLesion[] {
  const others = [...stored]
  return held.map((each) => {
    const { record, replaces } = each
    const now = stored.find(({ id }) => id === record.id)
    if (!replaces || !now) return each
    if (now.createdAt === replaces.createdAt) {
      // Only its name has changed. The name that the user has given last in this window stays.
      return { replaces: versionOf(now), record: record.name === replaces.name ? { ...record, name: now.name } : record }
    }
    const own = { ...record, id: crypto.randomUUID(), name: freeName(record.name, others.map(({ name }) => name)), color: freeColor(others.map(({ color }) => color)) }
    others.push(own)
    return { record: own }
  })
}
