/**
 * Finds the cells to export and describes what they show. An export scrolls through the cell, so what that showed
 * before is kept and restored.
 */
import { flushSync } from 'react-dom'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { cellView } from '../../imaging/index.ts'
import { activeCell, grid } from '../../session/index.ts'
import { patientTextsOf, presentationChoice, type Cell } from '../../viewer/index.ts'
import { buildCaptureParams, type CaptureParams } from './capture-params.ts'

const POLL_MS = 50

/** True if an image of the cell's series is on screen. */
export const isReady = ({ loader }: Cell): boolean => loader.state.getState().phase === 'ready'

/** Waits for a cell that shows an image. Answers undefined if there is none when the time is up. */
export async function readyCell(find: () => Cell | null, limitMs: number, signal?: AbortSignal): Promise<Cell | undefined> {
  const end = performance.now() + limitMs
  for (;;) {
    const cell = find()
    if (cell && isReady(cell)) return cell
    if (performance.now() > end || signal?.aborted) return undefined
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
  }
}

const READY_LIMIT_MS = 4000
export const readyActiveCell = (signal?: AbortSignal) => readyCell(() => activeCell(grid.getState()), READY_LIMIT_MS, signal)

/** Describes the slice that is on screen, which may also belong to a rebuilt plane. */
export function paramsFor({ viewportId, listed, image }: Cell, settings: ExportSettings): CaptureParams {
  const { shown, total } = cellView(viewportId)?.slice() ?? { shown: 0, total: 0 }
  const onScreen = { ...image.getState(), sliceIndex: shown + 1, sliceTotal: total }
  return buildCaptureParams({ viewportId, patient: patientTextsOf(listed.getState()), image: onScreen }, settings)
}

/**
 * Keeps a saved presentation for the whole export. A cell drops its presentation at the first image that it does not
 * apply to, and an export shows every image. Answers a function that applies the presentation again.
 */
export function keepPresentation(): () => void {
  const choice = presentationChoice.getState()
  // The marks of the presentation must be in the page before the next picture is taken.
  return () => flushSync(() => presentationChoice.setState(choice))
}

/** Keeps the slice and the look of the active cell. Answers a function that restores both. */
export function keepActiveCell(): () => Promise<void> {
  const cell = activeCell(grid.getState())
  const view = () => cell && cellView(cell.viewportId)
  const [slice, look] = [view()?.slice().shown, view()?.presentation()]
  const presentAgain = keepPresentation()
  return async () => {
    // Nothing is restored if the user has opened another series or the start page meanwhile.
    if (slice === undefined || !look || activeCell(grid.getState()) !== cell) return
    await view()?.showSlice(slice)
    presentAgain()
    view()?.present(look)
  }
}
