import { useImperativeHandle, type Ref } from 'react'
import { getStackViewport, nearestImageIndex } from '../imaging/index.ts'
import type { StackViewportHandle } from './stack-viewport-props.ts'
import type { StackCell } from './use-stack-cell.ts'

/** What the main window and export may ask of the cell. */
export function useViewportHandle(
  ref: Ref<StackViewportHandle> | undefined,
  { image, loader }: StackCell,
  viewportId: string,
  element: HTMLElement | null,
): void {
  useImperativeHandle(
    ref,
    () => ({
      isReady: () => loader.state.getState().phase === 'ready',
      getCurrentSliceIndex: () => image.getState().sliceIndex,
      getSliceCount: () => image.getState().sliceTotal,
      getCaptureRoot: () => element,
      resyncStack: loader.resyncStack,
      async scrollToNearestPatientPoint(point) {
        const index = getStackViewport(viewportId) && nearestImageIndex(loader.stackImageIds(), point)
        return index === undefined ? false : loader.showSliceIndex0(index)
      },
      async scrollToSliceIndex0(index) {
        return getStackViewport(viewportId) ? loader.showSliceIndex0(index) : false
      },
    }),
    [image, loader, viewportId, element],
  )
}
