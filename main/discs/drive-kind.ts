/** On what kind of drive a source lies. Discs are opened differently, and figures on speed depend on it. */
import { statfs } from 'node:fs/promises'
import path from 'node:path'
import { isUnderRoot } from '../access/path-key.ts'
import { askPowerShell, listOpticalMounts, RECENT_LIST_MS } from './disc-drives.ts'

type DriveKind = 'optical' | 'removable' | 'fixed' | 'network' | 'unknown'

const QUERY_LIMIT_MS = 8000
const WINDOWS_DRIVE_TYPES: Readonly<Record<string, DriveKind>> = { 2: 'removable', 3: 'fixed', 4: 'network', 5: 'optical' }

/** Drives whose kind is known. That of the system is fixed on every computer. */
const kindsByLetter = new Map<string, DriveKind>([[process.env.SystemDrive?.charAt(0).toUpperCase() ?? 'C', 'fixed']])

/** Undefined for a folder of another computer. */
const driveLetter = (file: string) => /^([a-z]):\\/i.exec(path.win32.resolve(file))?.[1]?.toUpperCase()

async function windowsDriveKind(file: string): Promise<DriveKind> {
  const letter = driveLetter(file)
  if (!letter) return 'unknown'
  const known = kindsByLetter.get(letter)
  if (known) return known
  const query = `(Get-CimInstance Win32_LogicalDisk -Filter 'DeviceID=''${letter}:''').DriveType`
  const kind = WINDOWS_DRIVE_TYPES[(await askPowerShell(query, QUERY_LIMIT_MS).catch(() => '')).trim()] ?? 'unknown'
  if (kind !== 'unknown') kindsByLetter.set(letter, kind)
  return kind
}

export async function driveKind(file: unknown): Promise<DriveKind> {
  if (typeof file !== 'string' || file.trim() === '') return 'unknown'
  if (process.platform === 'win32') return windowsDriveKind(file)
  const mounts = await listOpticalMounts({ maxAgeMs: RECENT_LIST_MS })
  return mounts.some(({ mountPath }) => isUnderRoot(file, mountPath)) ? 'optical' : 'fixed'
}

/**
 * A quick answer before the drives are listed, for which Windows takes a second or more and the user would wait with each
 * folder that he opens: a drive that has room for more files holds no disc.
 */
export async function mayLieOnDisc(file: string): Promise<boolean> {
  if (process.platform !== 'win32') return true
  const letter = driveLetter(file)
  return letter !== undefined && statfs(`${letter}:\\`).then(({ bfree }) => bfree === 0, () => true)
}
