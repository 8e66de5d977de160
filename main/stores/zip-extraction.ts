/** Extracts all of an archive that can be extracted, and names the rest. */
import { mkdir } from 'node:fs/promises'
import { entryName, isSmall, openZipArchive, type ZipArchive, type ZipEntry } from './zip-archive.ts'
import { planExtraction } from './zip-plan.ts'

/** Decompression runs on Node's few threads; more lanes than these would only keep other file reads waiting. */
const LANES = 4
/** Small files mostly wait for the file system to make them. */
const LANES_FOR_SMALL = 16

export type ExtractionOptions = {
  /** Makes room for this many bytes, or fails. Not asked for an archive without content. */
  readonly makeRoom?: (bytes: number) => Promise<void>
  readonly onProgress?: (filesWritten: number, files: number) => void
  readonly signal?: AbortSignal
}

type Extraction = {
  readonly bytes: number
  /** The names of entries that are damaged, encrypted or have no place on this computer. */
  readonly lost: readonly string[]
}

/** The disk, or whoever else has to do with all entries, would fail the next one too. */
function isOfOneEntry(error: unknown): boolean {
  const { syscall, code = '' } = error as NodeJS.ErrnoException
  return syscall === undefined || ['ENAMETOOLONG', 'ENOENT'].includes(code)
}

/** Answers why entries are lost, by their names. */
async function writeFiles(
  archive: ZipArchive,
  files: ReadonlyMap<string, ZipEntry>,
  { onProgress, signal }: ExtractionOptions,
): Promise<Map<string, unknown>> {
  const failure = new AbortController()
  const stop = signal ? AbortSignal.any([signal, failure.signal]) : failure.signal
  const lost = new Map<string, unknown>()
  let done = 0
  const write = async (waiting: Iterable<[string, ZipEntry]>) => {
    for (const [file, entry] of waiting) {
      if (stop.aborted) return
      await archive.extract(entry, file, stop).catch((error: unknown) => {
        if (stop.aborted || !isOfOneEntry(error)) throw error
        lost.set(entryName(entry), error)
      })
      onProgress?.(++done, files.size)
    }
  }
  // Every lane has come to rest before anybody removes the folder.
  const runLanes = (lanes: number, entries: readonly [string, ZipEntry][]) => {
    const waiting = entries.values()
    return Promise.all(Array.from({ length: lanes }, () => write(waiting).catch((error: unknown) => failure.abort(error))))
  }
  await runLanes(LANES_FOR_SMALL, [...files].filter(([, entry]) => isSmall(entry)))
  await runLanes(LANES, [...files].filter(([, entry]) => !isSmall(entry)))
  stop.throwIfAborted()
  return lost
}

/** Fills the folder. What a failure leaves behind is the caller's to remove. */
export async function extractZipEntriesSafely(zipPath: string, folder: string, options: ExtractionOptions): Promise<Extraction> {
  const archive = await openZipArchive(zipPath)
  try {
    const { folders, files, bytes, lost: unusable } = await planExtraction(archive, folder)
    options.signal?.throwIfAborted()
    if (bytes > 0) await options.makeRoom?.(bytes)
    for (const needed of folders) {
      options.signal?.throwIfAborted()
      await mkdir(needed, { recursive: true }).catch((error: unknown) => {
        if (!isOfOneEntry(error)) throw error
      })
    }
    const lost = await writeFiles(archive, files, options)
    const hasNothing = lost.size === files.size && lost.size + unusable.length > 0
    if (hasNothing) throw new Error('Nothing in the archive can be extracted', { cause: [...lost.values()][0] })
    return { bytes, lost: [...unusable, ...lost.keys()] }
  } finally {
    await archive.close()
  }
}
