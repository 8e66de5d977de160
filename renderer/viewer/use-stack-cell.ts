/** What moves in one cell: its image, its stack, its tools and its cine, joined to what the toolkit tells of them. */
import { useEffect, useEffectEvent, useState } from 'react'
import { useStore } from 'zustand'
import { createStore, type StoreApi } from 'zustand/vanilla'
import {
  followViewport, getStackViewport, headerOfImage, setViewportScaleOverlayEnabled, windowFromRange,
} from '../imaging/index.ts'
import { createCellTools, type CellTools } from './cell-tools.ts'
import { cineFpsOf } from './cine-rate.ts'
import { createCine, type Cine } from './cine.ts'
import { NO_IMAGE, type LiveImage } from './live-image.ts'
import type { SeriesStackLoader } from './series-loader.ts'
import type { StackViewportProps } from './stack-viewport-props.ts'
import { useCellSize } from './use-cell-size.ts'
import { useSeriesStackLoader } from './use-series-stack-loader.ts'
import { useSliceKeys } from './use-slice-keys.ts'
import { fitImage } from './view-actions.ts'

export type StackCell = {
  readonly image: StoreApi<LiveImage>
  readonly loader: SeriesStackLoader
  readonly tools: CellTools
  readonly cine: Cine
  readonly isReady: boolean
  /** 1-based. */
  readonly showSlice: (sliceIndex: number) => void
}

export function useStackCell(props: StackViewportProps, element: HTMLDivElement | null): StackCell {
  const { viewportId, isActive, overlays, callbacks } = props
  const [image] = useState(() => createStore(() => NO_IMAGE))
  const [tools] = useState(() => createCellTools(viewportId))

  const loader = useSeriesStackLoader({
    slot: props.slot,
    viewportId,
    seriesInstanceUID: props.seriesInstanceUID,
    element,
    instances: props.instances,
    opticalExclusive: props.opticalExclusive,
    inverted: overlays.inverted,
    initialSliceIndex: props.coordination.initialSliceIndex,
    callbacks,
    onLoaded: () => {
      tools.bindAgain()
      setViewportScaleOverlayEnabled(viewportId, overlays.scaleOverlayEnabled)
    },
  })
  const isReady = useStore(loader.state, ({ phase }) => phase === 'ready')

  const [cine] = useState(() =>
    createCine(
      {
        position() {
          const viewport = getStackViewport(viewportId)
          return viewport && { index: viewport.getCurrentImageIdIndex(), total: viewport.getImageIds().length }
        },
        show: async (index) => getStackViewport(viewportId)?.setImageIdIndex(index),
      },
      () => {
        const viewport = getStackViewport(viewportId)
        if (viewport) loader.noteSliceShown(viewport.getCurrentImageIdIndex(), viewport.getCurrentImageId())
      },
    ),
  )

  useEffect(() => {
    const follow = () => {
      const { sliceIndex, sliceTotal, sliceInfo } = loader.state.getState()
      image.setState({ sliceIndex, sliceTotal, sliceInfo })
    }
    follow()
    return loader.state.subscribe(follow)
  }, [loader, image])

  const reportWindow = useEffectEvent((voi: LiveImage['voi']) => voi && callbacks.onVOIChange?.(voi))
  useEffect(() => {
    if (!element) return
    return followViewport(element, viewportId, {
      onImage(index, imageId) {
        // While cine plays, only what is on screen follows; the main window hears of the slice that it stops at.
        if (cine.state.getState().playing) image.setState({ sliceIndex: index + 1 })
        else loader.noteSliceShown(index, imageId)
      },
      onWindow(range) {
        const voi = windowFromRange(range)
        image.setState({ voi })
        if (!loader.voiEventsOpen()) return
        reportWindow(voi)
        loader.noteViewChanged()
      },
      onCamera: loader.noteViewChanged,
    })
  }, [element, viewportId, cine, image, loader])

  useEffect(() => {
    if (!isReady) return
    const imageId = getStackViewport(viewportId)?.getCurrentImageId()
    cine.suggestRate(cineFpsOf(imageId ? headerOfImage(imageId) : undefined))
  }, [isReady, viewportId, cine])

  useEffect(() => {
    if (isReady) setViewportScaleOverlayEnabled(viewportId, overlays.scaleOverlayEnabled)
  }, [isReady, viewportId, overlays.scaleOverlayEnabled])

  useCellSize(element, () => {
    // An untouched image keeps filling its cell; one that was zoomed or moved stays as it was put.
    const { phase, viewModified } = loader.state.getState()
    if (phase !== 'ready' || viewModified) return
    fitImage(viewportId)
    loader.setBaseline('current')
  })

  const showSlice = (sliceIndex: number) => void loader.showSliceIndex0(sliceIndex - 1)
  useSliceKeys(isActive && isReady, image, showSlice)

  return { image, loader, tools, cine, isReady, showSlice }
}
