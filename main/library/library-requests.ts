/** Answers pages that read or change the history, or open a source from it. */
import { assertPathGranted, grantPath } from '../access/path-grants.ts'
import { setAllowlistForOpenSource } from '../access/read-allowlist.ts'
import { localDataGuard } from '../core/local-data-guard.ts'
import { askingPage, handle } from '../core/requests.ts'
import { extractionProgressFor } from './extraction-progress.ts'
import {
  clearLibraryRecent, listLibraryEntries, recordLibraryEntry, removeForgottenCopies, removeLibraryEntry, toggleLibraryFavourite, touchLibraryEntry,
} from './library-store.ts'
import { logFailure, resolveScanRootById } from './scan-root.ts'
import { openOnce } from './source-opens.ts'

/** Nobody waits for this: another archive may be unpacked for minutes before. */
const forgetCopies = () => void removeForgottenCopies().catch((error: unknown) => logFailure('forgotten copies stay for now', error))

export function registerLibraryRequests() {
  return handle({
    'library:list': listLibraryEntries,
    'library:touch': touchLibraryEntry,
    'library:toggleFavourite': toggleLibraryFavourite,
    'library:remove': (id) => removeLibraryEntry(id).then(forgetCopies),
    'library:clearHistory': () => clearLibraryRecent().then(forgetCopies),

    'library:record': async (source) => {
      const isCurrent = localDataGuard()
      await assertPathGranted(source?.sourcePath)
      // When the user has deleted all data meanwhile, the grant just checked is no longer valid.
      if (!isCurrent()) throw new Error('PATH_NOT_GRANTED')
      const { sourceType, sourcePath, displayName } = source
      const entry = await recordLibraryEntry({ sourceType, sourcePath, ...(typeof displayName === 'string' && { displayName }) })
      // The window has just closed what it had open before.
      forgetCopies()
      return entry
    },

    'library:resolveScanRoot': (id) => {
      const isCurrent = localDataGuard()
      const page = askingPage()
      if (!isCurrent()) return { ok: false, code: 'pathMissing' }
      return openOnce(`history ${id}`, async (signal) => {
        const result = await resolveScanRootById(id, { signal, onProgress: extractionProgressFor(page, signal) })
        if (!isCurrent()) return { ok: false, code: 'pathMissing' }
        if (!result.ok) return result
        // The window has opened another source meanwhile, and must stay allowed to read that one.
        if (signal.aborted) return { ok: false, code: 'generic' }
        const { scanRoot, entry } = result
        setAllowlistForOpenSource(scanRoot, entry.sourceType)
        await Promise.all([grantPath(scanRoot), ...(entry.sourceType === 'zip' ? [grantPath(entry.sourcePath)] : [])])
        return isCurrent() ? result : { ok: false, code: 'pathMissing' }
      })
    },
  })
}
