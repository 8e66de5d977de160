/** Tells whether what was opened is still there, or another stick, disc or folder has taken its place. What is inside it may change. */
import { readFileSync } from 'node:fs'
import { stat } from 'node:fs/promises'
import path from 'node:path'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'
import { parseFileHeader } from '../../workers/header-parse/parse-file.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { isUnderRoot } from '../access/path-key.ts'

export type WatchedSource = {
  readonly folder: string
  /** `findListed` answers files that the scan has listed, to tell by where the system is unsure. False also while nothing is there. */
  isSame(findListed: () => Iterable<InstanceRecord>): Promise<boolean>
}

/** Call before anything is read. Of an opened file, its folder counts, since some programs write a file anew under its name. */
export async function watchSources(opened: readonly string[]): Promise<readonly WatchedSource[]> {
  const folders = await Promise.all(opened.map(async (top) => ((await stat(systemPath(top))).isFile() ? path.dirname(top) : top)))
  return Promise.all(Array.from(new Set(folders), watchSource))
}

async function watchSource(folder: string): Promise<WatchedSource> {
  let known = await identityOf(folder)
  return {
    folder,
    async isSame(findListed) {
      const identity = await identityOf(folder)
      if (identity === undefined) return false
      // Some shares number their folders anew now and then, and a stick may only have been put in again.
      if (identity !== known && !(await holdsListedFiles(findListed()))) return false
      known = identity
      return true
    },
  }
}

/** The user may have deleted some of them since. */
const COMPARED_FILES = 8

/** Also true when there is no file to tell by. */
async function holdsListedFiles(listed: Iterable<InstanceRecord>): Promise<boolean> {
  let compared = 0
  for (const record of listed) {
    if (record.isDamaged) continue
    const { instance } = await parseFileHeader(record.filePath)
    if (instance && isSameObject(record, instance)) return true
    if (++compared === COMPARED_FILES) break
  }
  return compared === 0
}

/** Files come folder by folder, so the source of the one before is tried first. */
export function findSource(sources: readonly WatchedSource[]): (filePath: string) => WatchedSource | undefined {
  let last = sources[0]
  return (filePath) => {
    if (sources.length > 1 && !(last && isUnderRoot(filePath, last.folder))) last = sources.find(({ folder }) => isUnderRoot(filePath, folder))
    return last
  }
}

/**
 * On Windows `dev` is the serial number of the drive. Elsewhere the next stick often gets that of the last one, and all top folders
 * may have the same `ino`. Linux numbers each disk that is put in. Where it does not, and on macOS, the time when the folder was made
 * must do; it is not always used, since on some sticks Linux changes it with what is inside.
 */
async function identityOf(folder: string): Promise<string | undefined> {
  const status = await stat(systemPath(folder), { bigint: true }).catch(() => undefined)
  if (!status) return undefined
  const { dev, ino, birthtimeMs } = status
  return [dev, ino, diskNumber(dev) ?? birthtimeMs].join()
}

/** Undefined for shares and the like, and on other systems than Linux. */
function diskNumber(dev: bigint): string | undefined {
  if (process.platform !== 'linux') return undefined
  const device = `/sys/dev/block/${(dev >> 8n) & 0xfffn}:${(dev & 0xffn) | ((dev >> 12n) & 0xfff00n)}`
  // That of a partition is found one folder up. The kernel answers from memory, so nothing waits for a drive here.
  for (const name of ['diskseq', '../diskseq']) {
    try {
      return readFileSync(`${device}/${name}`, 'latin1')
    } catch {
      // There is none.
    }
  }
  return undefined
}
