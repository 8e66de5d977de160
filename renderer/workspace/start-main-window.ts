/** Starts everything that the main window does for as long as it lives. */
import { reportUsage } from '../analytics/index.ts'
import { followCloseRequests, followUpdates } from '../dialogs/index.ts'
import { followExports } from '../export/index.ts'
import { noteIssue, warmUpGraphics } from '../imaging/index.ts'
import { followHeldWork } from '../leaving/index.ts'
import { endSplash, takeEarlyDrop } from '../splash/index.ts'
import {
  allCells, followAdvancedWindow, followAutofill, followKeyObjects, followLinkedViews, followOpenStudy, followPresentations, followScan, followShownSeries, followUndo, hasStudies, noteLocalDataCleared, noteWish, openDropped, openDroppedFiles, reopenStudy, scanSession, scanSessionApi, whenFilesMayBeBack, type ScanSessionState,
} from '../session/index.ts'
import { endAll } from '../ui/index.ts'
import { followLesions, followRescue } from '../volume-measure/index.ts'
import { showStudies } from './panels/panel-state.ts'
import { followThumbnails } from './study-list/series-thumbnails.ts'
import { followUsage } from './usage/follow-usage.ts'

async function openHandedPath(path: string): Promise<void> {
  const isOvertaken = noteWish()
  const found = await vexa.resolveDropPath(path)
  if (!found.ok || isOvertaken()) return
  reportUsage({ type: 'openAsked', launch: 'shell' })
  await openDropped([found])
}

/**
 * The host hands out once what to open, so a second start of the page opens nothing. The graphics are prepared only where
 * nothing is opened, since a first image needs the page's time more than they do.
 */
async function openFirst(): Promise<void> {
  // What the user has dropped on the greeting is his latest wish, unless he drops more before the host answers.
  const isOvertaken = noteWish()
  const dropped = takeEarlyDrop()
  const path = await vexa.takePendingShellOpen()
  if (isOvertaken()) return
  if (dropped.length > 0) await openDroppedFiles(dropped)
  else if (path) await openHandedPath(path)
  else if (!(await reopenStudy())) await warmUpGraphics('image')
}

/** Tells the session of each press, key and turn of the wheel. Answers the function that ends this. */
function followTouches(): () => void {
  const end = new AbortController()
  for (const type of ['pointerdown', 'wheel', 'keydown'] as const) {
    window.addEventListener(type, scanSessionApi.noteTouch, { capture: true, passive: true, signal: end.signal })
  }
  return () => end.abort()
}

/** A source may hold nothing that can be shown. The list then says why. */
const isListed = (session: ScanSessionState) => hasStudies(session) || session.scanStatus === 'done'

/** Starts all that goes on in the main window beside its components, until the answered function is called. */
export function startMainWindow(): () => void {
  const stops = [
    followScan(),
    followTouches(),
    scanSession.subscribe(({ scanStatus }) => scanStatus !== 'idle' && endSplash()),
    // The study list comes with the images, whichever way their source was opened. After it is closed, the panel tells how to open another.
    scanSession.subscribe((now, before) => ((now.epoch !== before.epoch && now.scanStatus === 'idle') || (isListed(now) && !isListed(before))) && showStudies()),
    followAutofill(),
    followShownSeries(),
    whenFilesMayBeBack(() => allCells().forEach(({ loader }) => void loader.mend())),
    whenFilesMayBeBack(() => void vexa.readIncompleteFiles()),
    followOpenStudy(),
    followAdvancedWindow(),
    followThumbnails(),
    followLinkedViews(),
    followUndo(),
    followKeyObjects(),
    followPresentations(),
    followHeldWork(),
    followExports(),
    followLesions(),
    followRescue(),
    vexa.onShellOpenPath((path) => void openHandedPath(path)),
    vexa.onLocalDataCleared(noteLocalDataCleared),
    vexa.onDiagnosticIssue(({ reason, seriesUID }) => noteIssue(reason, { seriesUID })),
    followCloseRequests(),
    followUpdates(),
    followUsage(),
  ]
  void openFirst()
  return endAll(stops)
}
