/** Finds the folder or file to scan for an entry of the history. An archive is extracted first. */
import type { LibraryEntry, LostFiles, ScanRootResult } from '#shared/studies/library-records.ts'
import { ensureZipExtracted } from '../stores/zip-cache.ts'
import type { ExtractionOptions } from '../stores/zip-extraction.ts'
import { isSameZip } from '../stores/zip-state.ts'
import { getLibraryEntry, updateLibraryEntry } from './library-store.ts'
import { checkEntryAvailability } from './source-availability.ts'

type OpenOptions = Pick<ExtractionOptions, 'signal' | 'onProgress'>

const MAX_LOST_NAMES = 5
const MAX_NAME_CHARS = 60

/** The end of a long path tells more than its beginning. */
const shorten = (name: string) => (name.length > MAX_NAME_CHARS ? `…${name.slice(-MAX_NAME_CHARS)}` : name)

type OpenedZip = { readonly scanRoot: string; readonly entry: LibraryEntry; readonly lost?: LostFiles }

/** Extracts the archive of a history entry, unless that was done before, and notes in the history where. */
export async function extractLibraryZip(entry: LibraryEntry, options?: OpenOptions): Promise<OpenedZip> {
  const { folder, state = {}, lost } = await ensureZipExtracted(entry.sourcePath, entry, options)
  const opened = { scanRoot: folder, ...(lost.length > 0 && { lost: { count: lost.length, names: lost.slice(0, MAX_LOST_NAMES).map(shorten) } }) }
  if (entry.cacheDir === folder && isSameZip(entry, state)) return { ...opened, entry }
  const extraction = { cacheDir: folder, zipMtimeMs: undefined, zipContents: undefined, ...state }
  const updated = await updateLibraryEntry(entry.id, extraction).catch((error: unknown) => {
    // The images can be opened all the same. Only the next open will have to extract them again.
    logFailure('extraction not noted in the history', error)
  })
  return { ...opened, entry: updated ?? { ...entry, ...extraction } }
}

/** The message of a file system's error contains a path, which may hold a patient's name. Its code does not. */
function discreetText({ code, message }: NodeJS.ErrnoException): string {
  return code ?? message
}

export function logFailure(what: string, error: unknown): void {
  const { cause } = error as Error
  console.error(`[zip] ${what}:`, discreetText(error as Error), cause instanceof Error ? discreetText(cause) : '')
}

async function resolveScanRoot(entry: LibraryEntry, options?: OpenOptions): Promise<ScanRootResult> {
  if (entry.sourceType === 'zip') {
    try {
      return { ok: true, ...(await extractLibraryZip(entry, options)) }
    } catch (error) {
      logFailure('extraction failed', error)
      return { ok: false, code: 'zipExtractFailed' }
    }
  }
  const { available, reason } = await checkEntryAvailability(entry)
  return available ? { ok: true, scanRoot: entry.sourcePath, entry } : { ok: false, code: reason ?? 'generic' }
}

export async function resolveScanRootById(id: string, options?: OpenOptions): Promise<ScanRootResult> {
  const entry = await getLibraryEntry(id)
  return entry ? resolveScanRoot(entry, options) : { ok: false, code: 'pathMissing' }
}
