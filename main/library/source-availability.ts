/** Finds out whether a source in the history can still be opened. */
import { access, stat } from 'node:fs/promises'
import type { LibraryEntry, ListedLibraryEntry } from '#shared/studies/library-records.ts'
import { driveKey, pathKey } from '../access/path-key.ts'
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
      // A newer version of the program may have stored kinds of source that this one does not know.
      return { available: false, reason: 'generic' }
  }
}

/** The drive, network share or mounted folder that answers for the path. */
function driveOf(sourcePath: string): string {
  return process.platform === 'win32' ? driveKey(sourcePath) : sourcePath.split('/', 3).join('/')
}

const firstChecks = new Map<string, Promise<unknown>>()

/** Windows gives Node four threads for all files. Shares, of which many may be lost at once, leave one to the drives and to what the user opens. */
const mayCheck = (drive: string) => process.platform !== 'win32' || !drive.startsWith('\\\\') || firstChecks.size < 3 || firstChecks.has(drive)

/**
 * Checks one source on each drive first, and the others together once it has answered. A lost network share takes minutes to answer,
 * and Node makes only four file calls at a time, so a few checks of lost sources would stop all other reading.
 */
export async function afterFirstOn<T>(drive: string, check: () => Promise<T>): Promise<T> {
  while (!mayCheck(drive)) await Promise.race(firstChecks.values())
  const first = firstChecks.get(drive)
  if (first) return first.then(check)
  const checked = check()
  firstChecks.set(drive, checked)
  return checked.finally(() => firstChecks.delete(drive))
}

/** Answers within the time limit, however slow the source is. */
export async function availabilityWithin(limitMs: number, entry: LibraryEntry): Promise<Availability> {
  const tooLate: Availability = { available: false, reason: 'generic' }
  const drive = driveOf(entry.sourcePath)
  let isWaiting = true
  const check = afterFirstOn(drive, async () => (isWaiting ? checkEntryAvailability(entry) : tooLate))
  const answer = await withinTime<Availability | undefined>(limitMs, check, undefined)
  isWaiting = false
  // A share whose turn has not come may well be there.
  return answer ?? (firstChecks.has(drive) ? tooLate : AVAILABLE)
}
