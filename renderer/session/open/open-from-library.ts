import type { LibraryEntry, ListedLibraryEntry } from '#shared/studies/library-records.ts'
import type { ScanResult } from '#shared/studies/scan-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { pause } from '../../ui/index.ts'
import { showNotice } from '../source/window-messages.ts'
import { noteWish, openSource } from './change-source.ts'
import { libraryEntries, refreshLibrary, updateHistory } from './library-entries.ts'
import { explainLost, scanOfDisc } from './open-sources.ts'
import { libraryMessage, Refusal } from './refusals.ts'

/** The host checks all entries, which takes long if one of them is on a slow drive. After this time the old list must do. */
const CHECK_MS = 300

/** Asks the host whether the entry is available now, since a disc or a stick may have come or gone since the last time. */
async function checkAgain(listed: ListedLibraryEntry): Promise<ListedLibraryEntry> {
  const refreshed = refreshLibrary()
  await (listed.available ? Promise.race([refreshed, pause(CHECK_MS)]) : refreshed)
  return libraryEntries.getState().entries?.find(({ id }) => id === listed.id) ?? listed
}

/** Opens a source from the history. */
export async function openFromLibrary(listed: ListedLibraryEntry): Promise<void> {
  reportUsage({ type: 'openAsked', launch: 'library' })
  const isOvertaken = noteWish()
  const { available, reason = 'generic' } = await checkAgain(listed)
  if (isOvertaken()) return
  if (!available) return showNotice(libraryMessage(reason))
  const { id, sourceType, sourcePath } = listed
  const scan = await openSource(sourceType, sourcePath, async (isOver) => {
    const answer = await vexa.library.resolveScanRoot(id)
    if (isOver()) return undefined
    if (!answer.ok) throw new Refusal(libraryMessage(answer.code))
    explainLost([answer])
    return scanEntry(answer.entry, answer.scanRoot)
  })
  void updateHistory(async () => scan && vexa.library.touch(id))
}

async function scanEntry({ sourceType, sourcePath }: LibraryEntry, scanRoot: string): Promise<ScanResult | undefined> {
  if (sourceType === 'file') return vexa.scanFile(sourcePath)
  return sourceType === 'cd' ? scanOfDisc(await vexa.scanCdMount(scanRoot)) : vexa.scanFolder(scanRoot)
}
