/** The cells of the grid as exports see them. */
import { flushSync } from 'react-dom'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { cellView } from '../../imaging/index.ts'
import { activeCell, grid } from '../../session/index.ts'
import { patientTextsOf, presentationChoice, type Cell } from '../../viewer/index.ts'
import { buildCaptureParams, type CaptureParams } from './capture-params.ts'

const POLL_MS = 50

/** An image of its series is on screen. */
export const isReady = ({ loader }: Cell): boolean => loader.state.getState().phase === 'ready'

/** Nothing when there still is none with an image by then. */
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

/** Of the slice that is on screen, be it of a rebuilt plane. */
export function paramsFor({ viewportId, listed, image }: Cell, settings: ExportSettings): CaptureParams {
  const { shown, total } = cellView(viewportId)?.slice() ?? { shown: 0, total: 0 }
  const onScreen = { ...image.getState(), sliceIndex: shown + 1, sliceTotal: total }
  return buildCaptureParams({ viewportId, patient: patientTextsOf(listed.getState()), image: onScreen }, settings)
}

/**
 * A cell takes off a saved presentation at the first image that it says nothing of, which an export comes by as well.
 * Answers the function that puts on again what is on now.
 */
export function keepPresentation(): () => void {
  const choice = presentationChoice.getState()
  // Its marks are in the next picture only when they are in the page.
  return () => flushSync(() => presentationChoice.setState(choice))
}

/** Notes what the active cell shows. Answers the function that brings it back. */
export function keepActiveCell(): () => Promise<void> {
  const cell = activeCell(grid.getState())
  const view = () => cell && cellView(cell.viewportId)
  const [slice, look] = [view()?.slice().shown, view()?.presentation()]
  const wearAgain = keepPresentation()
  return async () => {
    // The user may have gone on to another series, or home.
    if (slice === undefined || !look || activeCell(grid.getState()) !== cell) return
    await view()?.showSlice(slice)
    wearAgain()
    view()?.present(look)
  }
}
