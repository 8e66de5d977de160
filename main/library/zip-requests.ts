/** Answers a page that opens a ZIP archive. The archive is extracted, and the page then scans the folder like any other. */
import { stat } from 'node:fs/promises'
import type { LibraryEntry, ZipExtractionResult } from '#shared/studies/library-records.ts'
import { assertPathGranted, grantPath } from '../access/path-grants.ts'
import { isOpenStudyRoot, setAllowedReadRoots } from '../access/read-allowlist.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { askingPage, handle } from '../core/requests.ts'
import { perWindow } from '../core/window-scope.ts'
import { zipRefusalOf } from '../stores/zip-guard-error.ts'
import { extractionProgressFor } from './extraction-progress.ts'
import { newLibraryEntry, recordLibraryEntry } from './library-store.ts'
import { extractLibraryZip, logFailure } from './scan-root.ts'
import { openOnce } from './source-opens.ts'

const extracted = perWindow<{ folders: readonly string[] }>(() => ({ folders: [] }))

/**
 * Archives that are dropped together are extracted one by one before the first is scanned. The folders of the earlier ones
 * stay open to the window, because the cache could otherwise remove them to make room for the later ones.
 */
function allowReading(folder: string): void {
  const window = extracted()
  window.folders = [...window.folders.filter(isOpenStudyRoot), folder]
  setAllowedReadRoots(window.folders)
}

/** Puts the archive into the history, where it stays if it cannot be opened now. When that cannot be written, the user can open the images all the same. */
async function recordArchive(zipPath: string, assertNotCleared: () => void): Promise<LibraryEntry> {
  if (!(await stat(zipPath)).isFile()) throw new Error('The archive is not a file')
  // After this check the entry is in the store's queue, so that a later deletion of all data removes it too.
  assertNotCleared()
  const source = { sourceType: 'zip', sourcePath: zipPath } as const
  return recordLibraryEntry(source).catch((error: unknown) => {
    logFailure('archive not recorded in the history', error)
    return newLibraryEntry(source)
  })
}

export function registerZipRequests() {
  return handle({
    'zip:extractForOpen': async (zipPath) => {
      const page = askingPage()
      const isCurrent = localDataGuard()
      const assertNotCleared = () => {
        if (!isCurrent()) throw new Error('Local data was cleared')
      }
      return openOnce<ZipExtractionResult>(`archive ${zipPath}`, async (signal) => {
        await assertPathGranted(zipPath)
        try {
          const recorded = await recordArchive(zipPath, assertNotCleared)
          const opened = await extractLibraryZip(recorded, { signal, onProgress: extractionProgressFor(page, signal) })
          signal.throwIfAborted()
          assertNotCleared()
          allowReading(opened.scanRoot)
          await grantPath(opened.scanRoot)
          assertNotCleared()
          return { ok: true, ...opened }
        } catch (error) {
          if (!signal.aborted) logFailure('extraction failed', error)
          return { ok: false, code: zipRefusalOf(error) }
        }
      })
    },
  })
}
