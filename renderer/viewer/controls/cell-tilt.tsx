import { useStore } from 'zustand'
import type { Cell } from '../cell/cell.ts'
import { useInstances } from '../cell/use-cell.ts'
import { GantryTiltNotice } from '../tilt/tilt-notice.tsx'

type CellTiltProps = { readonly cell: Cell; readonly className?: string }

/** The acquired images are true however the gantry stood; what is cut from their volume may not be. */
export function CellTilt({ cell, className }: CellTiltProps) {
  const instances = useInstances(cell)
  const { plane, loading, volume } = useStore(cell.reformat.state)
  if (!plane) return null
  return (
    <div className={className}>
      <GantryTiltNotice seriesInstanceUID={cell.seriesUID} instances={instances} isLoading={loading} shown={volume?.tiltCorrection} />
    </div>
  )
}
