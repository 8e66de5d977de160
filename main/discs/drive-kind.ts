/** On what kind of drive a source lies. Discs are opened differently, and figures on speed depend on it. */
import path from 'node:path'
import { isUnderRoot } from '../access/path-key.ts'
import { askPowerShell, listOpticalMounts, RECENT_LIST_MS } from './disc-drives.ts'

type DriveKind = 'optical' | 'removable' | 'fixed' | 'network' | 'unknown'

const QUERY_LIMIT_MS = 8000
const WINDOWS_DRIVE_TYPES: Readonly<Record<string, DriveKind>> = { 2: 'removable', 3: 'fixed', 4: 'network', 5: 'optical' }

/** Drives whose kind is known. That of the system is fixed on every computer. */
const kindsByLetter = new Map<string, DriveKind>([[process.env.SystemDrive?.charAt(0).toUpperCase() ?? 'C', 'fixed']])

async function windowsDriveKind(file: string): Promise<DriveKind> {
  const letter = /^([a-z]):\\/i.exec(path.win32.resolve(file))?.[1]?.toUpperCase()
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
