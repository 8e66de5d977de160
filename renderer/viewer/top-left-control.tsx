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

/** The main window's own control in the corner of the cell. */
export function TopLeftControl({ cell, restoreOriginalPlane, copyImageWithOverlays, render }: TopLeftControlProps) {
  const activeTool = useStore(cell.tools.activeTool)
  const isReformattedPlane = useStore(cell.reformat.state, ({ plane }) => plane !== null)
  const isTiltCorrected = useStore(cell.reformat.state, ({ volume }) => volume?.tiltCorrection.applied === true)
  return (
    <div className={styles.control}>
      {render({
        viewportId: cell.viewportId,
        slices: cell.image,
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
