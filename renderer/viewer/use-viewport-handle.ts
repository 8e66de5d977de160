import { useImperativeHandle, type Ref } from 'react'
import { nearestImageIndex } from '../imaging/index.ts'
import type { CellCapture } from './cell-capture.ts'
import type { StackCell } from './cell/stack-cell.ts'
import type { StackViewportHandle } from './stack-viewport-handle.ts'

/** What the main window and export may ask of the cell. */
export function useViewportHandle(
  ref: Ref<StackViewportHandle> | undefined,
  { image, loader, reformat }: StackCell,
  element: HTMLElement | null,
  capture: CellCapture,
): void {
  useImperativeHandle(
    ref,
    () => {
      const showsOwnImages = () => reformat.state.getState().plane === null
      // On a rebuilt plane the stack keeps the slice that it will return to.
      const position = () => (showsOwnImages() ? image : loader.state).getState()
      return {
        isReady: () => loader.state.getState().phase === 'ready',
        getCurrentSliceIndex: () => position().sliceIndex,
        getSliceCount: () => position().sliceTotal,
        getCaptureRoot: () => element,
        buildCaptureParams: capture.buildCaptureParams,
        captureFrame: capture.captureFrame,
        resyncStack: loader.resyncStack,
        async scrollToNearestPatientPoint(point) {
          const index = showsOwnImages() ? nearestImageIndex(loader.stackImageIds(), point) : undefined
          return index !== undefined && loader.showSliceIndex0(index)
        },
        scrollToSliceIndex0: async (index) =>
          showsOwnImages() && loader.showSliceIndex0(Number.isFinite(index) ? Math.max(0, Math.floor(index)) : 0),
      }
    },
    [image, loader, reformat, element, capture],
  )
}
