/** Main windows: how they open, what happens when their page hangs or crashes, and how they close. */
import { allWork, holdsAny, readHeldWork, type HeldWork } from '#shared/windows/held-work.ts'
import type { PreviousRunSummary } from '#shared/windows/window-records.ts'
import { grantPath } from '../access/path-grants.ts'
import type { Desktop, DesktopWindow } from '../core/desktop.ts'
import { tMain } from '../core/host-texts.ts'
import { askingPage, handle } from '../core/requests.ts'
import { getMainWindowById, liveMainWindowCount, registerMainWindow } from '../core/window-registry.ts'
import { onWindowClosed, runInWindow } from '../core/window-scope.ts'
import { cancelActiveScan } from '../scan/window-scan.ts'
import { advancedWindowMayClose, closeAdvancedWindow, noteAdvancedWork } from './advanced-windows.ts'
import { sendMainAnalytics } from './main-analytics.ts'
import { markSession, msBucket, windowsBucket } from './session-marker.ts'

/** Enough for the user to fill in the rating. A page that takes longer has failed. */
const CLOSE_RATING_REQUEST_TIMEOUT_MS = 5 * 60_000

type MainWindow = {
  readonly window: DesktopWindow
  readonly openedAt: number
  readonly isFirst: boolean
  readonly path: string | null
  /** What the page is to open. It is told once. */
  pendingPath: string | null
  readonly via: 'open_with' | 'shortcut'
  shownAt?: number
  hungSince?: number
  pendingRating?: { readonly requestId: number; readonly timer: NodeJS.Timeout | undefined }
  /** What the user has made in the page or its advanced window and not saved. */
  work: HeldWork
}

const mainWindows = new Map<number, MainWindow>()
let openedWindows = 0
let lastRatingRequest = 0
let previousRun: PreviousRunSummary | null = null
let isQuitting = false
let isClosingForUpdate = false

export async function openMainWindow(desktop: Desktop, path: string | null): Promise<void> {
  const openedAt = Date.now()
  const isFirst = openedWindows++ === 0
  if (path !== null) await grantPath(path)
  const window = await desktop.openWindow({ fragment: '', width: 1280, height: 800, minWidth: 960, minHeight: 640, maximised: true })
  registerMainWindow(window)
  const via = path === null ? 'shortcut' : 'open_with'
  mainWindows.set(window.id, { window, openedAt, isFirst, path, pendingPath: path, via, work: {} })
}

/** On a slow computer, whoever sees nothing for seconds starts the program again, and wants no second window of the same. */
export const hasComeSince = (startedAt: number, path: string | null): boolean =>
  [...mainWindows.values()].some((main) => main.path === path && startedAt < (main.shownAt ?? Infinity))

/** The first window that opens reports this to the analytics. */
export function setPreviousRun(summary: PreviousRunSummary | null): void {
  previousRun = summary
}

const openWindowsBucket = () => windowsBucket(liveMainWindowCount())

export function mainWindowReady(window: DesktopWindow): void {
  const main = mainWindows.get(window.id)
  if (main?.shownAt) mainPageReplaced(window)
  if (!main || main.shownAt) return
  main.shownAt = Date.now()
  markSession({ windows: liveMainWindowCount() })
  main.window.send('analytics:mainEvent', {
    type: 'window_health',
    event: 'opened',
    windows_bucket: openWindowsBucket(),
    window_index: main.isFirst ? 'first' : 'additional',
    via: main.via,
    start_ms_bucket: msBucket(Date.now() - main.openedAt),
  })
  if (previousRun) main.window.send('analytics:mainEvent', { type: 'window_health', event: 'previous_unclean', ...previousRun })
  previousRun = null
}

export function mainWindowHung({ id }: DesktopWindow): void {
  const main = mainWindows.get(id)
  if (!main) return
  main.hungSince ??= Date.now()
  markSession({ hung: true })
}

export function mainWindowResponsive({ id }: DesktopWindow): void {
  const main = mainWindows.get(id)
  if (main?.hungSince === undefined) return
  const hang = msBucket(Date.now() - main.hungSince)
  main.hungSince = undefined
  markSession({ hung: false })
  main.window.send('analytics:mainEvent', {
    type: 'window_health', event: 'hang', windows_bucket: openWindowsBucket(), hang_ms_bucket: hang,
  })
}

/** Windows whose user is being asked whether to reload the page. */
const crashPrompts = new Set<number>()

/** Call for main and advanced windows. The pages of advanced ones are the most likely to run out of memory. */
export async function windowCrashed(desktop: Desktop, window: DesktopWindow, reason: string): Promise<void> {
  console.error('[render-process-gone]', reason)
  markSession({ rendererGone: true })
  sendMainAnalytics({ type: 'app_error', area: 'render_process', error_class: 'Error', code: 'render_process_gone' })
  const main = mainWindows.get(window.id)
  // No page is left to hear of the scan, and while it reads a disc no other window may open one.
  if (main) runInWindow(window.id, cancelActiveScan)
  // What the user had drawn in an advanced window is gone, so its main window need not ask about it.
  else noteAdvancedWork(window.id, {})
  if (main?.pendingRating) return finishClosing(main)
  if (crashPrompts.has(window.id)) return
  crashPrompts.add(window.id)
  try {
    const answer = await desktop.showMessage(window, {
      kind: 'error',
      title: 'Orvelle',
      message: tMain('dialog.rendererGoneMessage'),
      buttons: [tMain('dialog.reloadViewer'), tMain('dialog.cancel')],
    })
    // The user may have reloaded the page in the window meanwhile, and gone on working in it.
    if (answer === 0 && window.isCrashed && !window.isClosed) window.reload()
  } finally {
    crashPrompts.delete(window.id)
  }
}

function forgetCloseRequest(main: MainWindow): void {
  clearTimeout(main.pendingRating?.timer)
  main.pendingRating = undefined
}

/** The user has decided to stay. */
function keepOpen(main: MainWindow): void {
  forgetCloseRequest(main)
  markSession({ phase: 'running' })
}

/** Call when the window shows another page, which knows nothing of what the one before it was asked. */
export function mainPageReplaced({ id }: DesktopWindow): void {
  const main = mainWindows.get(id)
  if (main?.pendingRating) keepOpen(main)
}

function finishClosing(main: MainWindow): void {
  forgetCloseRequest(main)
  main.window.close()
}

/**
 * The page of the last main window first asks the user for a rating, and a page with unsaved work asks whether to discard
 * it. Their windows close once the page has answered.
 */
export function windowMayClose(window: DesktopWindow): boolean {
  const { id } = window
  const main = mainWindows.get(id)
  if (!main) return isQuitting || advancedWindowMayClose(window)
  // Where the user is asked about unsaved work, he may stay, and keeps what he has drawn in the other window as well.
  const holdsWork = holdsAny(main.work)
  if (!holdsWork) closeAdvancedWindow(id)
  isClosingForUpdate = false
  const isLast = liveMainWindowCount() <= 1
  if (isLast) markSession({ phase: 'close_clicked' })
  if (isQuitting || (!isLast && !holdsWork)) return true
  // The question is in sight, and has its own buttons.
  if (main.pendingRating) return false

  const requestId = ++lastRatingRequest
  if (!main.window.send('app:closeRatingRequest', { requestId, isLast })) return true
  // With unsaved work there is no time limit: the user may take as long as he likes to decide.
  const timer = holdsWork ? undefined : setTimeout(() => {
    console.warn('[close-rating] renderer did not answer in time; closing window')
    finishClosing(main)
  }, CLOSE_RATING_REQUEST_TIMEOUT_MS)
  main.pendingRating = { requestId, timer }
  return false
}

/** Call to install an update. A window with unsaved work asks first, because the user may have forgotten it in another window. */
export function closeAllButUnsaved(): void {
  for (const { window, work } of mainWindows.values()) {
    if (holdsAny(work) && !windowMayClose(window)) window.focus()
    else window.close()
  }
  isClosingForUpdate = true
}

/**
 * Whether the program ends for an update, and so is to start again. That is over when a window stays open and the user closes
 * it later, or when the computer shuts down.
 */
export const closesForUpdate = (): boolean => isClosingForUpdate

/** Call when the program has to end at once. No window waits for a rating any more. */
export function bypassCloseRatingAndClose(): void {
  isQuitting = true
  isClosingForUpdate = false
  for (const main of mainWindows.values()) if (main.pendingRating) finishClosing(main)
}

onWindowClosed((windowId) => {
  clearTimeout(mainWindows.get(windowId)?.pendingRating?.timer)
  mainWindows.delete(windowId)
})

export function registerMainWindowRequests() {
  return handle({
    'shell:takePendingOpen': () => {
      const main = mainWindows.get(askingPage().id)
      const path = main?.pendingPath ?? undefined
      if (main) main.pendingPath = null
      return path
    },
    'app:holdWork': (raw) => {
      const [held, { id }] = [readHeldWork(raw), askingPage()]
      const main = mainWindows.get(id)
      if (main) main.work = held
      else noteAdvancedWork(id, held)
    },
    'app:workInOtherWindows': () => {
      const others = [...mainWindows.values()].filter(({ window }) => window.id !== askingPage().id)
      return allWork(...others.map(({ work }) => work))
    },
    'app:closeRatingComplete': (reply: unknown) => {
      const main = mainWindows.get(askingPage().id)
      if (!main || !getMainWindowById(askingPage().id)) throw new Error('UNAUTHORIZED_CLOSE_RATING_SENDER')
      const requestId = (reply as { requestId?: unknown } | null | undefined)?.requestId
      if (typeof requestId === 'number' && Math.floor(requestId) === main.pendingRating?.requestId) finishClosing(main)
      return { ok: true }
    },
    'app:closeCancelled': (requestId) => {
      const main = mainWindows.get(askingPage().id)
      if (main && requestId === main.pendingRating?.requestId) keepOpen(main)
    },
  })
}
