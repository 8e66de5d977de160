/** Extracts an archive that nobody vouches for: everything is judged by its directory before a byte is written. */
import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import { MAX_ZIP_ENTRIES, MAX_ZIP_ENTRY_UNCOMPRESSED_BYTES, MAX_ZIP_UNCOMPRESSED_BYTES } from '#shared/limits.ts'
import { pathKey } from '../access/path-key.ts'
import { entryName, isLink, openZipArchive, type ZipArchive, type ZipEntry } from './zip-archive.ts'

/** Decompression runs on Node's few threads; more lanes than these would only keep other file reads waiting. */
const LANES = 4

/** Even a mask that is almost empty packs less tightly than this; only a trap is larger as well. */
const MAX_COMPRESSION_RATIO = 500
const HARMLESS_BYTES = 100 * 1024 * 1024

export type ZipGuardCode =
  | 'ZIP_ENTRY_COUNT_EXCEEDED'
  | 'ZIP_ENTRY_TOO_LARGE'
  | 'ZIP_UNCOMPRESSED_TOTAL_EXCEEDED'
  | 'ZIP_SLIP_PATH'
  | 'ZIP_ENTRY_READ_FAILED'

export class ZipExtractGuardError extends Error {
  readonly code: ZipGuardCode

  constructor(code: ZipGuardCode, cause?: unknown) {
    super(code, { cause })
    this.code = code
  }
}

/** Windows takes some characters and names for something other than a file name. */
function namedForWindows(segment: string): string {
  // oxlint-disable-next-line no-control-regex
  const legible = segment.replace(/[<>:"|?*\x00-\x1f]|[. ]+$/g, '_')
  return /^(con|prn|aux|nul|com\d|lpt\d)(\.|$)/i.test(legible) ? `_${legible}` : legible
}

/** Where the entry goes, or nothing when its name leads out of the folder. */
export function resolveSafeZipEntryPath(folder: string, name: string, platform: NodeJS.Platform = process.platform): string | undefined {
  const slashed = name.replaceAll('\\', '/')
  if (!name || name.includes('\0') || slashed.startsWith('/') || /^[a-z]:/i.test(slashed)) return undefined
  const segments = slashed.split('/').filter((segment) => segment && segment !== '.')
  if (segments.includes('..')) return undefined
  return path.join(folder, ...(platform === 'win32' ? segments.map(namedForWindows) : segments))
}

type Plan = { readonly folders: ReadonlySet<string>; readonly files: ReadonlyMap<string, ZipEntry>; readonly bytes: number }

async function planExtraction(archive: ZipArchive, folder: string): Promise<Plan> {
  if (archive.entryCount > MAX_ZIP_ENTRIES) throw new ZipExtractGuardError('ZIP_ENTRY_COUNT_EXCEEDED')
  const folders = new Set<string>()
  const files = new Map<string, ZipEntry>()
  const taken = new Set<string>()
  let bytes = 0
  for await (const entry of archive.entries()) {
    const name = entryName(entry)
    const destination = resolveSafeZipEntryPath(folder, name)
    if (!destination) throw new ZipExtractGuardError('ZIP_SLIP_PATH')
    if (name.endsWith('/')) {
      folders.add(destination)
      continue
    }
    // A disc's own viewer program may bring links; no image is lost with them.
    if (isLink(entry)) continue

    bytes += entry.uncompressedSize
    if (entry.uncompressedSize > MAX_ZIP_ENTRY_UNCOMPRESSED_BYTES) throw new ZipExtractGuardError('ZIP_ENTRY_TOO_LARGE')
    if (bytes > MAX_ZIP_UNCOMPRESSED_BYTES || (bytes > HARMLESS_BYTES && bytes > archive.bytes * MAX_COMPRESSION_RATIO)) {
      throw new ZipExtractGuardError('ZIP_UNCOMPRESSED_TOTAL_EXCEEDED')
    }
    if (!entry.canDecodeFileData()) throw new ZipExtractGuardError('ZIP_ENTRY_READ_FAILED', 'encrypted, or packed in an unknown way')

    // Names that differ only in what this file system ignores must not replace each other.
    const { dir, name: stem, ext } = path.parse(destination)
    let file = destination
    for (let copy = 2; taken.has(pathKey(file)); copy++) file = path.join(dir, `${stem} (${copy})${ext}`)
    taken.add(pathKey(file))
    folders.add(dir)
    files.set(file, entry)
  }
  return { folders, files, bytes }
}

export type ExtractionOptions = {
  /** Makes room for this many bytes, or fails. Not asked for an archive without content. */
  readonly makeRoom?: (bytes: number) => Promise<void>
  readonly onProgress?: (filesWritten: number, files: number) => void
  readonly signal?: AbortSignal
}

async function writeFiles(archive: ZipArchive, { files }: Plan, { onProgress, signal }: ExtractionOptions): Promise<void> {
  const failure = new AbortController()
  const stop = signal ? AbortSignal.any([signal, failure.signal]) : failure.signal
  const waiting = files.entries()
  let written = 0
  const lane = async () => {
    for (const [file, entry] of waiting) {
      if (stop.aborted) return
      await archive.extract(entry, file, stop)
      onProgress?.(++written, files.size)
    }
  }
  // Every lane has come to rest before anybody removes the folder.
  await Promise.all(Array.from({ length: LANES }, () => lane().catch((error: unknown) => failure.abort(error))))
  stop.throwIfAborted()
}

/** Fills the folder and answers the bytes written. What a failure leaves behind is the caller's to remove. */
export async function extractZipEntriesSafely(zipPath: string, folder: string, options: ExtractionOptions = {}): Promise<number> {
  const archive = await openZipArchive(zipPath)
  try {
    const plan = await planExtraction(archive, folder)
    options.signal?.throwIfAborted()
    if (plan.bytes > 0) await options.makeRoom?.(plan.bytes)
    for (const needed of plan.folders) await mkdir(needed, { recursive: true })
    await writeFiles(archive, plan, options)
    return plan.bytes
  } catch (error) {
    if (error instanceof ZipExtractGuardError || options.signal?.aborted) throw error
    throw new ZipExtractGuardError('ZIP_ENTRY_READ_FAILED', error)
  } finally {
    await archive.close()
  }
}
