/** What the main window tells the statistics, in builds that have any. */
import { isAnalyticsEnabled, keepPrivate } from '../../analytics/index.ts'
import { libraryEntries, scanSession, scanSessionApi, type ScanSessionState } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import { followLoading } from './follow-loading.ts'

/** Texts of sources that were closed. An error may still quote them later, and is reported without them. */
const closedBefore = new Set<unknown>()

function noteClosed({ openedPath, index }: ScanSessionState): void {
  closedBefore.add(openedPath)
  // One record stands for its series, since a hundred thousand files would take too long here.
  for (const { studies } of index?.patients ?? []) {
    for (const { series } of studies) {
      for (const { instances: [first] } of series) for (const text of Object.values(first ?? {})) if (typeof text === 'string') closedBefore.add(text)
    }
  }
}

function* openFiles(): Generator<unknown> {
  const { openedPath, scan } = scanSession.getState()
  yield* closedBefore
  yield openedPath
  yield* scan?.refusals ?? []
  for (const { displayName, sourcePath } of libraryEntries.getState().entries ?? []) yield* [displayName, sourcePath]
  yield* scanSessionApi.instances()
}

/** Reports how the main window is used, until the answered function is called. */
export function followUsage(): () => void {
  if (!isAnalyticsEnabled()) return () => {}
  keepPrivate(openFiles)
  return endAll([
    followLoading(),
    scanSession.subscribe((now, before) => now.epoch !== before.epoch && noteClosed(before)),
  ])
}
