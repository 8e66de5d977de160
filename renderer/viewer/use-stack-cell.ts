import { useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { setViewportLook, toolKeys } from '../tools/index.ts'
import { useKeys } from '../ui/index.ts'
import { createStackCell, type StackCell } from './cell/stack-cell.ts'
import type { StackViewportProps } from './state/stack-viewport-props.ts'
import { useCalibrationLine } from './cell/use-calibration-line.ts'
import { useCellSize } from './cell/use-cell-size.ts'
import { useSeriesStackLoader } from './loading/use-series-stack-loader.ts'
import { useSliceKeys } from './controls/use-slice-keys.ts'

/** The cell's moving parts, for as long as the component lives. */
export function useStackCell(props: StackViewportProps, element: HTMLDivElement | null): StackCell {
  const { viewportId, seriesInstanceUID, isActive, overlays, coordination } = props
  const loader = useSeriesStackLoader({
    slot: props.slot,
    viewportId,
    seriesInstanceUID,
    element,
    instances: props.instances,
    opticalExclusive: props.opticalExclusive,
    inverted: overlays.inverted,
    initialSliceIndex: coordination.initialSliceIndex,
    callbacks: props.callbacks,
    onLoadStart: () => cell.noteLoadStart(element),
    onLoaded: () => cell.noteLoaded(),
  })
  const [cell] = useState(() => createStackCell(viewportId, seriesInstanceUID, loader))
  const isReady = useStore(loader.state, ({ phase }) => phase === 'ready')

  useLayoutEffect(() => (element ? cell.takeOver(element) : undefined), [cell, element])
  const owner = useEffectEvent(() => props)
  useEffect(() => (element ? cell.mount(element, () => owner()) : undefined), [cell, element])
  useEffect(() => cell.setScaleShown(overlays.scaleOverlayEnabled), [cell, overlays.scaleOverlayEnabled])

  const look = coordination.layoutPreset === '1x1' ? 'large' : 'small'
  useEffect(() => setViewportLook(viewportId, look), [viewportId, look])
  useCalibrationLine(cell.tools, seriesInstanceUID, isActive)

  useCellSize(element)
  useSliceKeys(isActive && isReady, cell)
  useKeys('cell', toolKeys(cell.tools.select), isActive && isReady)
  return cell
}
