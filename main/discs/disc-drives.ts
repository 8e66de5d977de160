/** The optical drives of this computer. All files of open discs are read through here, one at a time. */
import { execFile } from 'node:child_process'
import { statfs } from 'node:fs/promises'
import path from 'node:path'
import { promisify } from 'node:util'
import { parseFileHeader, type HeaderParseResult } from '../../workers/header-parse/parse-file.ts'
import { tMain } from '../core/host-texts.ts'
import { withinTime } from '../core/time-limit.ts'
import { powerShell } from '../core/windows-tools.ts'
import { createWorkQueue } from '../core/work-queue.ts'
import { readFileBytes } from '../files/file-bytes.ts'

export type OpticalMount = {
  readonly mountPath: string
  readonly label: string
  /** Whether a disc is in the drive. */
  readonly hasMedia: boolean
}

export type DiscDrives = {
  /** Fails when the system cannot list its drives. */
  list(): Promise<readonly OpticalMount[]>
  readFile(file: string): Promise<Uint8Array>
  /** Reads the start of the file alone, which holds the header. */
  readHeader(file: string): Promise<HeaderParseResult>
}

const LIST_LIMIT_MS = 15_000
/** A listing up to this old is good enough to tell whether a path lies on a disc. */
export const RECENT_LIST_MS = 3000
const WINDOWS_QUERY =
  "(Get-CimInstance Win32_LogicalDisk -Filter 'DriveType=5' | ForEach-Object { $_.DeviceID + '|' + [int]($null -ne $_.Size) }) -join [char]10"

const run = promisify(execFile)

export async function askPowerShell(query: string, limitMs: number): Promise<string> {
  const { stdout } = await run(powerShell(), ['-NoProfile', '-NonInteractive', '-Command', query], { timeout: limitMs, windowsHide: true })
  return stdout
}

const mountOf = (mountPath: string, id: string, hasMedia: boolean): OpticalMount => ({
  mountPath, label: tMain('dialog.driveLabel', { id }), hasMedia,
})

/** A line for each drive: its letter, and 1 when a disc is in it. */
export function parseWindowsOpticalList(output: string): OpticalMount[] {
  return output.split(/\r?\n/).flatMap((line) => {
    const [id = '', media = '1'] = line.split('|').map((part) => part.trim())
    return /^[a-z]:?$/i.test(id) ? [mountOf(`${id.slice(0, 1).toUpperCase()}:\\`, id, media === '1')] : []
  })
}

const DISC_BLOCK_BYTES = 2048

async function listWindowsDrives(): Promise<OpticalMount[]> {
  try {
    return parseWindowsOpticalList(await askPowerShell(WINDOWS_QUERY, LIST_LIMIT_MS))
  } catch {
    // Many hospitals forbid PowerShell. A disc has no room for more files; a full stick has none either, but its blocks are larger.
    const letters = [...'DEFGHIJKLMNOPQRSTUVWXYZ']
    const isDisc = async (letter: string) => {
      const { bfree, bsize } = await statfs(`${letter}:\\`)
      return bfree === 0 && bsize === DISC_BLOCK_BYTES
    }
    const areDiscs = await Promise.all(letters.map((letter) => withinTime(LIST_LIMIT_MS, isDisc(letter).catch(() => false), false)))
    return letters.filter((_, index) => areDiscs[index]).map((letter) => mountOf(`${letter}:\\`, `${letter}:`, true))
  }
}

async function listMacVolumes(): Promise<OpticalMount[]> {
  // A volume that can be written to holds no disc, and the question below would first wake its disk, with each folder that is opened.
  const { stdout: mounted } = await run('/sbin/mount')
  const volumes = Array.from(mounted.matchAll(/ on (\/Volumes\/.+) \(.*\bread-only\b/g), ([, volume = '']) => volume)
  const isOptical = async (volume: string) => {
    const { stdout } = await run('/usr/sbin/diskutil', ['info', volume], { timeout: LIST_LIMIT_MS }).catch(() => ({ stdout: '' }))
    return /Kind:\s*CD-ROM|^\s*Optical/m.test(stdout)
  }
  const areOptical = await Promise.all(volumes.map(isOptical))
  // macOS lists a volume only while its disc is in the drive.
  return volumes.filter((_, index) => areOptical[index]).map((volume) => mountOf(volume, path.posix.basename(volume), true))
}

const systemDrives: DiscDrives = {
  async list() {
    if (process.platform === 'win32') return listWindowsDrives()
    return process.platform === 'darwin' ? listMacVolumes() : []
  },
  readFile: readFileBytes,
  readHeader: parseFileHeader,
}

let drives = systemDrives
let lastList: { readonly takenAt: number; readonly mounts: Promise<readonly OpticalMount[]> } | undefined
let isListing = false

/** Tests put drives of their own here, since most machines have none. */
export function setDiscDrives(next: DiscDrives): void {
  drives = next
  lastList = undefined
}

/** An empty list when the system cannot tell. Callers who ask at the same time share one listing. */
export function listOpticalMounts({ maxAgeMs = 0 } = {}): Promise<readonly OpticalMount[]> {
  if (lastList && (isListing || performance.now() - lastList.takenAt < maxAgeMs)) return lastList.mounts
  isListing = true
  const mounts = drives
    .list()
    .catch((): readonly OpticalMount[] => [])
    .finally(() => (isListing = false))
  lastList = { takenAt: performance.now(), mounts }
  return mounts
}

const inLine = createWorkQueue()

/** One file after the other for all windows together: a drive that reads two at once spends most of the time moving its head. */
export function readFromDrive(file: string): Promise<Uint8Array> {
  return inLine(() => drives.readFile(file))
}

export function readHeaderFromDrive(file: string): Promise<HeaderParseResult> {
  return inLine(() => drives.readHeader(file))
}
