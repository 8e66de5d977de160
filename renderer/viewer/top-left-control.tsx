import { useState, useSyncExternalStore, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { endAll } from '../ui/index.ts'
import type { StackCell } from './cell/stack-cell.ts'
import type { SlicePosition } from './state/slot-runtime.ts'
import type { TopLeftControlCell } from './state/stack-viewport-props.ts'
import styles from './top-left-control.module.css'

type TopLeftControlProps = {
  readonly cell: StackCell
  readonly restoreOriginalPlane: () => void
  readonly copyImageWithOverlays: TopLeftControlCell['copyImageWithOverlays']
  readonly render: (cell: TopLeftControlCell) => ReactNode
}

/** The main window's own control in the corner of the cell. */
export function TopLeftControl({ cell, restoreOriginalPlane, copyImageWithOverlays, render }: TopLeftControlProps) {
  const { sliceIndex, sliceTotal } = useRestingSlice(cell)
  const activeTool = useStore(cell.tools.activeTool)
  const isReformattedPlane = useStore(cell.reformat.state, ({ plane }) => plane !== null)
  const isTiltCorrected = useStore(cell.reformat.state, ({ volume }) => volume?.tiltCorrection.applied === true)
  return (
    <div className={styles.control}>
      {render({
        viewportId: cell.viewportId,
        sliceIndex,
        sliceTotal,
        activeTool,
        selectTool: cell.tools.select,
        setVolumePanelOpen: cell.tools.lend,
        scrollToSlice: cell.showSlice,
        isReformattedPlane,
        isTiltCorrected,
        restoreOriginalPlane,
        copyImageWithOverlays,
      })}
    </div>
  )
}

/** Cine moves too fast for components: they hear of the slice that it stops at. */
function useRestingSlice({ image, cine }: StackCell): SlicePosition {
  const [{ subscribe, read }] = useState(() => {
    let resting: SlicePosition = image.getState()
    return {
      subscribe(listener: () => void) {
        return endAll([image.subscribe(listener), cine.state.subscribe(listener)])
      },
      read() {
        const { sliceIndex, sliceTotal } = image.getState()
        const hasMoved = sliceIndex !== resting.sliceIndex || sliceTotal !== resting.sliceTotal
        if (hasMoved && !cine.state.getState().playing) resting = { sliceIndex, sliceTotal }
        return resting
      },
    }
  })
  return useSyncExternalStore(subscribe, read)
}
