/** Deletes everything that the program stores about patients, in all windows at once. The user's own settings stay. */
import { clearLastOpenDialogPath } from '../access/last-open-folder.ts'
import { clearGrantedPaths } from '../access/path-grants.ts'
import { clearAllowedReadRoots } from '../access/read-allowlist.ts'
import { whileClearingLocalData } from '../core/local-data-guard.ts'
import { handle } from '../core/requests.ts'
import { liveMainWindows } from '../core/window-registry.ts'
import { runInWindow } from '../core/window-scope.ts'
import { clearFileReadCache } from '../files/read-cache.ts'
import { cancelActiveScan } from '../scan/window-scan.ts'
import { closeAdvancedWindow } from './advanced-windows.ts'
import { forgetKeptStudies } from './kept-studies.ts'

/** Empties one store; fails when something is left in it. */
type ClearStore = () => Promise<unknown>

async function clearLocalData(stores: readonly ClearStore[]): Promise<boolean> {
  for (const { id } of liveMainWindows()) {
    runInWindow(id, () => {
      cancelActiveScan()
      closeAdvancedWindow()
    })
  }
  forgetKeptStudies()
  clearGrantedPaths()
  clearFileReadCache(true)
  clearAllowedReadRoots()

  const results = await Promise.allSettled(stores.map(async (clear) => clear()))
  const failures = results.filter((result) => result.status === 'rejected')
  for (const { reason } of failures) console.error('[local-data] something could not be deleted:', (reason as NodeJS.ErrnoException)?.code ?? reason)
  return failures.length === 0
}

export function registerClearLocalData(stores: readonly ClearStore[]) {
  return handle({
    'library:clearLocalData': () =>
      whileClearingLocalData(async () => {
        // At once, since to delete much takes a while, in which the user may open another study.
        for (const window of liveMainWindows()) window.send('library:localDataCleared', undefined)
        return { ok: await clearLocalData([...stores, clearLastOpenDialogPath]) }
      }),
  })
}
