import { stat } from 'node:fs/promises'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'

const lookAt = (file: string) => stat(systemPath(file)).then(({ size, mtimeMs }) => `${size} ${mtimeMs}`, () => undefined)

/**
 * Answers a function that tells whether the same disc or stick is still there. Another one may hold files of the same names, but
 * not all of the given ones with the same size and time.
 */
export async function watchDisc(...files: readonly string[]): Promise<() => Promise<boolean>> {
  const look = async () => (await Promise.all(files.map(lookAt))).join()
  const first = await look()
  return async () => (await look()) === first
}

/** The user may have deleted some of them since. */
const COMPARED_FILES = 8

/**
 * Whether files that are listed still hold what is listed, as they no longer do when another stick is there. They are read from the
 * stick itself, as memory may hold them from before, but only once while they stay as they are in `confirmed`. Undefined if there is
 * none to tell by.
 */
export async function holdsListedFiles(records: Iterable<InstanceRecord>, confirmed = new Map<string, string>()): Promise<boolean | undefined> {
  let compared = 0
  for (const record of records) {
    if (record.isDamaged) continue
    const state = await lookAt(record.filePath)
    if (state && confirmed.get(record.filePath) === state) return true
    const { instance } = await parseFileHeader(record.filePath)
    if (state && instance && isSameObject(record, instance)) {
      confirmed.set(record.filePath, state)
      return true
    }
    if (++compared === COMPARED_FILES) break
  }
  return compared === 0 ? undefined : false
}
