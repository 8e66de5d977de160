/** Decides where each entry of an archive goes, before a byte is written. The archive may have been made to do harm. */
import path from 'node:path'
import { MAX_PATH_CHARS, MAX_ZIP_ENTRIES, MAX_ZIP_ENTRY_UNCOMPRESSED_BYTES, MAX_ZIP_UNCOMPRESSED_BYTES } from '#shared/settings/limits.ts'
import { pathKey } from '../access/path-key.ts'
import { isSystemLeftover } from '#shared/system-leftovers.ts'
import { startStretch } from '../core/host-stretch.ts'
import { entryName, isLink, type ZipArchive, type ZipEntry } from './zip-archive.ts'
import { ZipExtractGuardError } from './zip-guard-error.ts'

/** The longest file name that file systems allow, in UTF-8. */
const MAX_NAME_BYTES = 255
const MAX_ENDING_BYTES = 32

/** What no real archive comes near. A small file can ask for so many folders in each other that their paths fill the memory. */
const MAX_DEPTH = 100
const MAX_CHARS_OF_PATHS = 500 * MAX_ZIP_ENTRIES

/** The name with a mark before its ending, cut where it would be too long for a file. */
function fitName(name: string, mark = ''): string {
  if (!mark && Buffer.byteLength(name) <= MAX_NAME_BYTES) return name
  const known = path.extname(name)
  const ending = Buffer.byteLength(known) <= MAX_ENDING_BYTES ? known : ''
  const stem = Buffer.from(name.slice(0, name.length - ending.length))
  const room = MAX_NAME_BYTES - Buffer.byteLength(mark + ending)
  // The cut may go through the bytes of one letter, which then cannot be decoded.
  return stem.subarray(0, room).toString().replace(/\uFFFD+$/, '') + mark + ending
}

/** Windows does not allow some characters and names for files, for instance "con". */
function namedForWindows(segment: string): string {
  // oxlint-disable-next-line no-control-regex
  const legible = segment.replace(/[<>:"|?*\x00-\x1f]|[. ]+$/g, '_')
  return /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(legible) ? `_${legible}` : legible
}

/** The path at which the entry is written, or undefined when its name leads out of the folder. */
export function resolveSafeZipEntryPath(folder: string, name: string, platform: NodeJS.Platform = process.platform): string | undefined {
  const slashed = name.replaceAll('\\', '/')
  if (!name || name.includes('\0') || slashed.startsWith('/') || /^[a-z]:/i.test(slashed)) return undefined
  const segments = slashed.split('/').filter((segment) => segment && segment !== '.')
  if (segments.includes('..')) return undefined
  return path.join(folder, ...segments.map((segment) => fitName(platform === 'win32' ? namedForWindows(segment) : segment)))
}

type ZipPlan = {
  readonly folders: ReadonlySet<string>
  readonly files: ReadonlyMap<string, ZipEntry>
  readonly bytes: number
  /** The names of entries that cannot be extracted. */
  readonly lost: readonly string[]
}

export async function planExtraction(archive: ZipArchive, folder: string): Promise<ZipPlan> {
  const stretch = startStretch()
  const folders = new Set<string>()
  const found: [destination: string, entry: ZipEntry][] = []
  const lost: string[] = []
  let bytes = 0
  let entries = 0
  let charsOfPaths = 0
  for await (const entry of archive.entries()) {
    const name = entryName(entry)
    const segments = name.split(/[\\/]/)
    charsOfPaths += name.length
    if (++entries > MAX_ZIP_ENTRIES || segments.length > MAX_DEPTH || charsOfPaths > MAX_CHARS_OF_PATHS) throw new ZipExtractGuardError('ZIP_ENTRY_COUNT_EXCEEDED')
    if (stretch.isOver()) await stretch.next()
    const destination = resolveSafeZipEntryPath(folder, name)
    if (!destination) throw new ZipExtractGuardError('ZIP_SLIP_PATH')
    if (segments.some(isSystemLeftover)) continue
    const isFolder = name.endsWith('/')
    // A disc's own viewer program may bring links; no image is lost with them.
    if (!isFolder && isLink(entry)) continue
    // These entries are lost: their path is too long or names the folder itself, or they are encrypted or compressed in an unknown way.
    if (name.length > MAX_PATH_CHARS || !entry.canDecodeFileData() || (!isFolder && destination === folder)) {
      lost.push(name)
      continue
    }
    for (let needed = isFolder ? destination : path.dirname(destination); !folders.has(needed) && needed !== folder; needed = path.dirname(needed)) {
      folders.add(needed)
      charsOfPaths += needed.length
    }
    if (isFolder) continue

    bytes += entry.uncompressedSize
    if (entry.uncompressedSize > MAX_ZIP_ENTRY_UNCOMPRESSED_BYTES) throw new ZipExtractGuardError('ZIP_ENTRY_TOO_LARGE')
    if (bytes > MAX_ZIP_UNCOMPRESSED_BYTES) throw new ZipExtractGuardError('ZIP_UNCOMPRESSED_TOTAL_EXCEEDED')
    found.push([destination, entry])
  }

  // A file whose name is taken by another file or a folder gets a number. On some systems names that differ in case are the same.
  const taken = new Set([...folders].map((needed) => pathKey(needed)))
  const copies = new Map<string, number>()
  const files = new Map<string, ZipEntry>()
  for (const [destination, entry] of found) {
    if (stretch.isOver()) await stretch.next()
    const { dir, base } = path.parse(destination)
    // Long names can become one when they are cut to make room for a number. Counted each by itself, all of them would try all numbers.
    const key = pathKey(path.join(dir, fitName(base, ` (${MAX_ZIP_ENTRIES})`)))
    let file = destination
    for (let copy = copies.get(key) ?? 2; taken.has(pathKey(file)); copies.set(key, ++copy)) file = path.join(dir, fitName(base, ` (${copy})`))
    taken.add(pathKey(file))
    files.set(file, entry)
  }
  return { folders, files, bytes, lost }
}
