import { useEffect, useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { dropHalfDrawn } from '../imaging/index.ts'
import { setViewportLook } from '../tools/index.ts'
import { createStackCell, type StackCell } from './cell/stack-cell.ts'
import { useCalibrationLine } from './cell/use-calibration-line.ts'
import { useCellSize } from './cell/use-cell-size.ts'
import { useSliceKeys } from './controls/use-slice-keys.ts'
import type { StackViewportProps } from './state/stack-viewport-props.ts'

/** The cell's moving parts, for as long as the component lives. */
export function useStackCell(props: StackViewportProps, element: HTMLDivElement | null): StackCell {
  const { viewportId, seriesInstanceUID, isActive, overlays, coordination } = props
  const [cell] = useState(() => createStackCell(props))
  const isReady = useStore(cell.loader.state, ({ phase }) => phase === 'ready')

  useEffect(() => cell.take(props))
  useLayoutEffect(() => (element ? cell.takeOver(element) : undefined), [cell, element])
  useEffect(() => (element ? cell.mount(element) : undefined), [cell, element])
  useEffect(() => cell.setActive(isActive), [cell, isActive])
  useEffect(() => cell.setScaleShown(overlays.scaleOverlayEnabled), [cell, overlays.scaleOverlayEnabled])
  useEffect(() => {
    if (overlays.exportLocked) cell.cine.stop()
  }, [cell, overlays.exportLocked])

  const look = coordination.layoutPreset === '1x1' ? 'large' : 'small'
  useEffect(() => setViewportLook(viewportId, look), [viewportId, look])
  // Or the toolkit would take no press in another cell until it is whole.
  useLayoutEffect(() => (isActive ? () => dropHalfDrawn(viewportId) : undefined), [viewportId, isActive])
  useCalibrationLine(cell.tools, seriesInstanceUID, isActive)

  useCellSize(element)
  useSliceKeys(isActive && isReady, cell)
  return cell
}
