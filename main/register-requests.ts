/** Everything that pages may ask of the host, and who answers. A channel without a handler does not compile. */
import type { PreviousRunSummary } from '#shared/windows/window-records.ts'
import { registerSourceRequests } from './access/source-requests.ts'
import type { Desktop } from './core/desktop.ts'
import { registerLocaleRequests } from './core/host-texts.ts'
import type { AllHandlers } from './core/requests.ts'
import { listOpticalMounts } from './discs/disc-drives.ts'
import { registerDiscRequests } from './discs/disc-requests.ts'
import { leaveAllDiscs } from './discs/disc-session.ts'
import { registerExportRequests } from './export/export-requests.ts'
import { sweepExportFolders } from './export/sweep-sessions.ts'
import { registerFileReadRequests } from './files/file-read-requests.ts'
import { registerLibraryRequests } from './library/library-requests.ts'
import { clearLibraryStore } from './library/library-store.ts'
import { registerZipRequests } from './library/zip-requests.ts'
import { registerObjectRequests } from './readers/object-requests.ts'
import { registerScanRequests } from './scan/scan-requests.ts'
import { registerAdvancedWindowRequests } from './shell/advanced-windows.ts'
import { registerClearLocalData } from './shell/clear-local-data.ts'
import { registerKeptStudies } from './shell/kept-studies.ts'
import { closeAllButUnsaved, closesForUpdate, registerMainWindowRequests } from './shell/main-window.ts'
import { markSession } from './shell/session-marker.ts'
import { registerSystemRequests } from './shell/system-requests.ts'
import { clearUnsavedStore, registerUnsavedRequests } from './stores/unsaved-store.ts'
import { registerVolumeMeasureRequests } from './stores/volume-requests.ts'
import { clearVolumeMeasurementsStore } from './stores/volume-store.ts'
import { clearZipCache } from './stores/zip-cache.ts'
import { registerUpdateRequests } from './update/update-requests.ts'

type Circumstances = {
  readonly desktop: Desktop
  readonly previousRun: PreviousRunSummary | null
  /** The file of a packaged program. */
  readonly packagedProgram: string | undefined
}

export const registerRequests = ({ desktop, previousRun, packagedProgram }: Circumstances): AllHandlers => ({
  ...registerMainWindowRequests(),
  ...registerAdvancedWindowRequests(desktop),
  ...registerKeptStudies(),
  ...registerSourceRequests(desktop, async () => (await listOpticalMounts()).map(({ mountPath }) => mountPath)),
  ...registerScanRequests(),
  ...registerDiscRequests(desktop),
  ...registerFileReadRequests(),
  ...registerObjectRequests(),
  ...registerZipRequests(),
  ...registerLibraryRequests(),
  ...registerVolumeMeasureRequests(),
  ...registerUnsavedRequests(),
  ...registerClearLocalData([clearLibraryStore, clearZipCache, clearVolumeMeasurementsStore, clearUnsavedStore, leaveAllDiscs, () => sweepExportFolders(true)]),
  ...registerExportRequests(desktop),
  ...registerLocaleRequests(),
  ...registerSystemRequests(desktop, previousRun),
  ...registerUpdateRequests({
    program: packagedProgram,
    quitForUpdate() {
      closeAllButUnsaved()
      markSession({ phase: 'updating' })
    },
    startsAgain: closesForUpdate,
  }),
})
