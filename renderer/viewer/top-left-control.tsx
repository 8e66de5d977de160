import type { ReactNode } from 'react'
import { useStore } from 'zustand'
import type { StackCell } from './cell/stack-cell.ts'
import type { TopLeftControlCell } from './state/stack-viewport-props.ts'
import styles from './top-left-control.module.css'

type TopLeftControlProps = {
  readonly cell: StackCell
  readonly restoreOriginalPlane: () => void
  readonly copyImageWithOverlays: TopLeftControlCell['copyImageWithOverlays']
  readonly render: (cell: TopLeftControlCell) => ReactNode
}

/** The main window's own control in the corner of the cell. It hears of each slice, except while cine plays. */
export function TopLeftControl({ cell, restoreOriginalPlane, copyImageWithOverlays, render }: TopLeftControlProps) {
  const { sliceIndex, sliceTotal } = useStore(cell.loader.state)
  const activeTool = useStore(cell.tools.activeTool)
  const isReformattedPlane = useStore(cell.reformat.state, ({ plane }) => plane !== null)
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
        restoreOriginalPlane,
        copyImageWithOverlays,
      })}
    </div>
  )
}
