/** The cells of the grid as exports see them. */
import { flushSync } from 'react-dom'
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { cellView, viewportIdForSlot } from '../../imaging/index.ts'
import { viewportHandles, viewportSlots, visibleSlotCount } from '../../session/index.ts'
import { presentationChoice, type CaptureParams, type StackViewportHandle } from '../../viewer/index.ts'

export type ExportCell = { readonly slot: number; readonly viewportId: string; readonly handle: StackViewportHandle }

const POLL_MS = 50

const cellOf = (slot: number): ExportCell | undefined => {
  const handle = viewportHandles[slot]
  return handle?.isReady() ? { slot, viewportId: viewportIdForSlot(slot), handle } : undefined
}

/** Nothing when the slot still shows no image by then. */
export async function readyCell(slot: () => number, limitMs: number, signal?: AbortSignal): Promise<ExportCell | undefined> {
  const end = performance.now() + limitMs
  for (;;) {
    const cell = cellOf(slot())
    if (cell || performance.now() > end || signal?.aborted) return cell
    await new Promise((resolve) => setTimeout(resolve, POLL_MS))
  }
}

const READY_LIMIT_MS = 4000
export const readyActiveCell = (signal?: AbortSignal) => readyCell(() => viewportSlots.getState().activeSlot, READY_LIMIT_MS, signal)

/** Of the slice that is on screen, be it of a rebuilt plane. */
export function paramsFor({ viewportId, handle }: ExportCell, settings: ExportSettings): CaptureParams {
  const { shown, total } = cellView(viewportId)?.slice() ?? { shown: 0, total: 0 }
  return handle.buildCaptureParams(settings, { sliceIndex: shown + 1, sliceTotal: total })
}

export const visibleSlots = (): readonly number[] =>
  Array.from({ length: visibleSlotCount(viewportSlots.getState().layoutPreset) }, (_, slot) => slot)

/**
 * A cell takes off a saved presentation at the first image that it says nothing of, which an export comes by as well.
 * Answers the function that puts on again what is on now.
 */
export function keepPresentation(): () => void {
  const choice = presentationChoice.getState()
  // Its marks are in the next picture only when they are in the page.
  return () => flushSync(() => presentationChoice.setState(choice))
}

/** Remembers what the active cell shows. Answers the function that brings it back. */
export function keepActiveCell(): () => Promise<void> {
  const { activeSlot, series } = viewportSlots.getState()
  const viewportId = viewportIdForSlot(activeSlot)
  const [slice, look] = [cellView(viewportId)?.slice().shown, cellView(viewportId)?.presentation()]
  const wearAgain = keepPresentation()
  return async () => {
    // The user may have gone on to another series, or home.
    if (slice === undefined || !look || viewportSlots.getState().series[activeSlot] !== series[activeSlot]) return
    await cellView(viewportId)?.showSlice(slice)
    wearAgain()
    cellView(viewportId)?.present(look)
  }
}
