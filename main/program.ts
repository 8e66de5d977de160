/** The program behind the browser's windows: puts all parts of the host together, from the first window to the end of the last. */
import { inspect } from 'node:util'
import { redactLogText } from '#shared/errors/log-text.ts'
import { answerRequest } from './core/requests.ts'
import { withinTime } from './core/time-limit.ts'
import { closeEarlierFiles } from './core/user-data-folder.ts'
import { getActiveMainWindow, liveMainWindows, mainWindowClosed, windowIdForRequest } from './core/window-registry.ts'
import { createWorkQueue } from './core/work-queue.ts'
import { removeAllDiscCopies } from './discs/disc-copies.ts'
import { setDiscDrives } from './discs/disc-drives.ts'
import { leaveAllDiscs } from './discs/disc-session.ts'
import { createSlowDrive } from './discs/disc-slow-drive.ts'
import { removeSessionFoldersNow } from './export/export-sessions.ts'
import { exportsWritten, removeUnfinishedFiles } from './export/replace-file.ts'
import { sweepExportFolders } from './export/sweep-sessions.ts'
import { startParseWorkers } from './headers/parse-pool.ts'
import { removeForgottenCopies, tidyLibraryStore } from './library/library-store.ts'
import { testSetting } from './platform/browser/test-setting.ts'
import { startDesktop, type DesktopStart } from './platform/chromium-desktop.ts'
import type { Instance } from './platform/system/single-instance.ts'
import { systemStartedAt } from './platform/system/system-start.ts'
import { registerRequests } from './register-requests.ts'
import { advancedWindowClosed, advancedWindowReady } from './shell/advanced-windows.ts'
import { offerToClose, withdrawOffer } from './shell/hung-window.ts'
import { sendMainAnalytics } from './shell/main-analytics.ts'
import {
  bypassCloseRatingAndClose, hasComeSince, mainPageReplaced, mainWindowHung, mainWindowReady, mainWindowResponsive, openMainWindow, setPreviousRun,
  windowCrashed, windowMayClose,
} from './shell/main-window.ts'
import { forwardPageConsole } from './shell/page-console.ts'
import { beginSession, endSession, markSession } from './shell/session-marker.ts'
import { openExternalLink } from './shell/system-requests.ts'
import { tidyUnsavedStore } from './stores/unsaved-store.ts'
import { tidyVolumeMeasurementsStore } from './stores/volume-store.ts'
import { sweepExpiredZipCaches } from './stores/zip-cache.ts'

type ProgramStart = DesktopStart & {
  readonly userData: string
  readonly instance: Instance
  /** The file of a packaged program. */
  readonly packagedProgram: string | undefined
  /** What the first window is to open. */
  readonly path: string | null
  /** Called when a page's own scripts run. */
  windowIsThere(): void
  /** From now on this ends the program when the system or another program asks it to end. */
  onEndAsked(quit: () => void): void
}

/** The next start waits for this process to end, and gives up after ten seconds. */
const LAST_SAVES_MS = 5000

/** How long pages may take to end before the browser ends them. */
const PAGES_END_MS = 1000

/** Errors of the file system name a file, whose path may hold a patient's name. */
const withoutPaths = (error: unknown) => redactLogText(inspect(error))

const sweepQuietly = (work: Promise<unknown>) => void work.catch((error: unknown) => console.warn('[sweep]', withoutPaths(error)))

/** Opens the first window, and answers how to open others. */
export async function runProgram(start: ProgramStart): Promise<(path: string | null, startedAt: number) => Promise<void>> {
  const desktop = await startDesktop(start, {
    async request(window, channel, args) {
      start.windowIsThere()
      return answerRequest(window, windowIdForRequest(window.id, channel), channel, args)
    },
    ready(window) {
      mainWindowReady(window)
      advancedWindowReady(window)
      startParseWorkers()
    },
    mayClose: windowMayClose,
    closed(window) {
      withdrawOffer(window)
      advancedWindowClosed(window)
      mainWindowClosed(window.id)
      sweepQuietly(removeForgottenCopies())
    },
    crashed: (window, reason) => void windowCrashed(desktop, window, reason),
    hung(window) {
      mainWindowHung(window)
      offerToClose(desktop, window)
    },
    responsive(window) {
      mainWindowResponsive(window)
      withdrawOffer(window)
    },
    loadFailed(window, reason) {
      console.error('[did-fail-load]', reason)
      mainPageReplaced(window)
    },
    console: (window, level, text) => forwardPageConsole(window.id, level, text),
    refusedNavigation: (_window, address) => void openExternalLink(desktop, address),
  })

  const previousRun = beginSession(start.userData, systemStartedAt())
  setPreviousRun(previousRun)
  desktop.onPower((notice) => {
    markSession({ phase: notice === 'shutdown' ? 'os_shutdown' : notice === 'suspend' ? 'suspended' : 'running' })
    // No question may hold up a computer that shuts down.
    if (notice === 'shutdown') bypassCloseRatingAndClose()
  })
  desktop.onGpuLost(() => {
    markSession({ gpuGone: true })
    sendMainAnalytics({ type: 'app_error', area: 'gpu', error_class: 'Error', code: 'child_process_gone' })
  })

  function quit(): void {
    markSession({ phase: 'quitting' })
    bypassCloseRatingAndClose()
    // Pages that are closed can still hand over what the user has just measured. The program ends with the last of them.
    for (const window of liveMainWindows()) window.close()
    setTimeout(() => void desktop.quit(), PAGES_END_MS)
  }
  start.onEndAsked(quit)

  desktop.onAllClosed(async () => {
    // A start from now on waits for this process to end and then runs by itself.
    start.instance.retire()
    const isInOrder = await desktop.quit()
    // What the user saved just before he closed the window may still be on its way to the disk.
    const lastSaves: Promise<unknown> = Promise.allSettled([
      exportsWritten(), tidyLibraryStore(), tidyVolumeMeasurementsStore(), tidyUnsavedStore(), removeForgottenCopies(Infinity),
    ])
    await withinTime(LAST_SAVES_MS, lastSaves, undefined)
    await leaveAllDiscs().catch((error: unknown) => console.error('[disc] copies are left behind:', withoutPaths(error)))
    removeSessionFoldersNow()
    removeUnfinishedFiles()
    if (isInOrder) endSession()
    else console.error('[browser] ended unexpectedly')
    process.exit()
  })

  // Tests name a folder that counts as a disc in a slow drive.
  const testDisc = testSetting() && process.env.ORVELLE_TEST_DISC
  if (testDisc) setDiscDrives(createSlowDrive(testDisc))

  registerRequests({ desktop, previousRun, packagedProgram: start.packagedProgram })

  sweepQuietly(removeAllDiscCopies())
  await openMainWindow(desktop, start.path)

  sweepQuietly(closeEarlierFiles())
  sweepQuietly(sweepExpiredZipCaches())
  sweepQuietly(removeForgottenCopies())
  sweepQuietly(tidyLibraryStore())
  sweepQuietly(tidyVolumeMeasurementsStore())
  sweepQuietly(tidyUnsavedStore())
  sweepQuietly(sweepExportFolders())
  // One after the other, so that each knows of the window that the one before it opens.
  const inLine = createWorkQueue()
  return (path, startedAt) => inLine(async () => {
    // On a Mac, a click on a program that runs brings its window back. Here it starts the program again.
    const open = process.platform === 'darwin' && start.packagedProgram && path === null && getActiveMainWindow()
    if (open) open.focus()
    else if (!hasComeSince(startedAt, path)) await openMainWindow(desktop, path)
  })
}
