/** Whether a source in the history can still be opened. */
import { access, stat } from 'node:fs/promises'
import path from 'node:path'
import type { LibraryEntry, ListedLibraryEntry } from '#shared/studies/library-records.ts'
import { pathKey } from '../access/path-key.ts'
import { withinTime } from '../core/time-limit.ts'
import { listOpticalMounts, RECENT_LIST_MS } from '../discs/disc-drives.ts'

type Availability = Pick<ListedLibraryEntry, 'available' | 'reason'>

const AVAILABLE: Availability = { available: true }

function unless(reason: Availability['reason'], test: Promise<boolean>): Promise<Availability> {
  return test.then((available) => (available ? AVAILABLE : { available, reason }), () => ({ available: false, reason }))
}

const canAccess = (file: string) => access(file).then(() => true)

async function isDiscPresent(mountPath: string): Promise<boolean> {
  const mounts = await listOpticalMounts({ maxAgeMs: RECENT_LIST_MS })
  const mount = mounts.find((candidate) => pathKey(candidate.mountPath) === pathKey(mountPath))
  return mount?.hasMedia === true && canAccess(mountPath)
}

export async function checkEntryAvailability({ sourceType, sourcePath }: LibraryEntry): Promise<Availability> {
  switch (sourceType) {
    case 'folder':
      return unless('pathMissing', stat(sourcePath).then((status) => status.isDirectory()))
    case 'file':
      return unless('pathMissing', stat(sourcePath).then((status) => status.isFile()))
    case 'zip':
      return unless('pathMissing', canAccess(sourcePath))
    case 'cd':
      return unless('cdMissing', isDiscPresent(sourcePath))
    default:
      // Written by a version that knows more kinds of source.
      return { available: false, reason: 'generic' }
  }
}

/** The drive, network share or mounted folder that answers for the path. */
function placeOf(sourcePath: string): string {
  const { root } = path.parse(sourcePath)
  if (process.platform === 'win32') return root.toLowerCase()
  return root + sourcePath.slice(root.length).split(path.sep, 2).join(path.sep)
}

const examinations = new Map<string, Promise<unknown>>()

/**
 * A network share that is gone holds each question about it for minutes, and Node asks only four questions at a
 * time: without a line for each place, a few lost sources would stop every other file read of the program.
 */
function inLineAt<T>(place: string, examine: () => Promise<T>): Promise<T> {
  const turn = (examinations.get(place) ?? Promise.resolve()).then(examine)
  examinations.set(place, turn)
  void turn.finally(() => {
    if (examinations.get(place) === turn) examinations.delete(place)
  })
  return turn
}

/** Answers within the time limit, however slow the source is. */
export async function availabilityWithin(limitMs: number, entry: LibraryEntry): Promise<Availability> {
  const tooLate: Availability = { available: false, reason: 'generic' }
  let isWaiting = true
  const check = inLineAt(placeOf(entry.sourcePath), async () => (isWaiting ? checkEntryAvailability(entry) : tooLate))
  return withinTime(limitMs, check, tooLate).finally(() => (isWaiting = false))
}
