/** Extracts all entries of an archive that can be extracted, and names the others. */
import { mkdir } from 'node:fs/promises'
import { entryName, isSmall, openZipArchive, type ZipArchive, type ZipEntry } from './zip-archive.ts'
import { planExtraction } from './zip-plan.ts'

/** Each keeps a processor busy. With more lanes, other file reads would only wait longer. */
const LANES = 4
/** Small files take little decompression: most of the time goes into creating them. */
const LANES_FOR_SMALL = 16

export type ExtractionOptions = {
  /** Makes room for this many bytes, or fails. Not called for an archive without content. */
  readonly makeRoom?: (bytes: number) => Promise<void>
  readonly onProgress?: (filesWritten: number, files: number) => void
  readonly signal?: AbortSignal
}

type Extraction = {
  readonly bytes: number
  /** The names of entries that are damaged or encrypted, or whose names this computer does not allow. */
  readonly lost: readonly string[]
}

/** Whether an error concerns a single entry. Others, such as a full disk, would also stop the entries after it. */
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
  // A lane never rejects, so that all of them have ended before the caller removes the folder.
  const runLanes = (lanes: number, entries: readonly [string, ZipEntry][]) => {
    const waiting = entries.values()
    return Promise.all(Array.from({ length: lanes }, () => write(waiting).catch((error: unknown) => failure.abort(error))))
  }
  await runLanes(LANES_FOR_SMALL, [...files].filter(([, entry]) => isSmall(entry)))
  await runLanes(LANES, [...files].filter(([, entry]) => !isSmall(entry)))
  stop.throwIfAborted()
  return lost
}

/** Fills the folder. When it fails, the caller has to remove the folder. */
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
