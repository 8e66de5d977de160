/** What the main window listens to for as long as it lives. */
import { reportUsage } from '../analytics/index.ts'
import { followCloseRequests, followUpdates } from '../dialogs/index.ts'
import { followExports } from '../export/index.ts'
import { noteIssue, warmUpGraphics } from '../imaging/index.ts'
import { endSplash } from '../splash/index.ts'
import {
  followAdvancedWindow, followAutofill, followKeyObjects, followLinkedViews, followPresentations, followScan, followShownSeries, noteLocalDataCleared, openDropped, scanSession, scanSessionApi,
} from '../session/index.ts'
import { endAll } from '../ui/index.ts'
import { followLesions } from '../volume-measure/index.ts'
import { followLayoutWithPanels, showStudies } from './frame/panel-state.ts'
import { followThumbnails } from './study-list/series-thumbnails.ts'
import { followUsage } from './usage/follow-usage.ts'

async function openHandedPath(path: string): Promise<void> {
  const found = await vexa.resolveDropPath(path)
  if (!found.ok) return
  reportUsage({ type: 'openAsked', launch: 'shell' })
  await openDropped([found])
}

/** Answers the function that ends it. */
function followTouches(): () => void {
  const end = new AbortController()
  for (const type of ['pointerdown', 'wheel', 'keydown'] as const) {
    window.addEventListener(type, scanSessionApi.noteTouch, { capture: true, passive: true, signal: end.signal })
  }
  return () => end.abort()
}

/** Answers the function that ends it. */
export function startMainWindow(): () => void {
  const stops = [
    followScan(),
    followTouches(),
    scanSession.subscribe(({ scanStatus }) => scanStatus !== 'idle' && endSplash()),
    // Without a source there is only its list to begin from.
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && now.scanStatus === 'idle' && showStudies()),
    followAutofill(),
    followShownSeries(),
    followAdvancedWindow(),
    followLayoutWithPanels(),
    followThumbnails(),
    followLinkedViews(),
    followKeyObjects(),
    followPresentations(),
    followExports(),
    followLesions(),
    vexa.onShellOpenPath((path) => void openHandedPath(path)),
    vexa.onLocalDataCleared(noteLocalDataCleared),
    vexa.onDiagnosticIssue(({ reason, seriesUID }) => noteIssue(reason, { seriesUID })),
    followCloseRequests(),
    followUpdates(),
    followUsage(),
  ]
  // The host hands it out once, so a second start of the page opens nothing. Where something is opened, its first image needs
  // the page's time more than the graphics do.
  void vexa.takePendingShellOpen().then((path) => (path ? openHandedPath(path) : warmUpGraphics('image')))
  return endAll(stops)
}
