import { useImperativeHandle, type Ref } from 'react'
import type { CellCapture } from './cell-capture.ts'
import type { StackCell } from './cell/stack-cell.ts'
import { slotRuntime } from './state/slot-runtime.ts'
import type { StackViewportHandle } from './stack-viewport-handle.ts'

/** What the main window and export may ask of the cell. */
export function useViewportHandle(
  ref: Ref<StackViewportHandle> | undefined,
  slot: number,
  { loader, reformat, tryAgain }: StackCell,
  capture: CellCapture,
): void {
  useImperativeHandle(
    ref,
    () => {
      const showsOwnImages = () => reformat.state.getState().plane === null
      return {
        isReady: () => loader.state.getState().phase === 'ready',
        buildCaptureParams: capture.buildCaptureParams,
        tryAgain,
        async resyncStack() {
          loader.follow()
          return loader.state.getState().frames.length
        },
        scrollToSliceIndex0: async (index) =>
          showsOwnImages() && loader.showSlice(Number.isFinite(index) ? Math.max(0, Math.floor(index)) : 0),
        showAcquiredSlice(index) {
          // Also a plane that is still being made would come in its way.
          if (showsOwnImages() && !reformat.state.getState().loading) return void loader.showSlice(index)
          slotRuntime(slot).setState({ sliceIndex: index + 1 })
          reformat.leave()
        },
      }
    },
    [slot, loader, reformat, tryAgain, capture],
  )
}
