import { useStore } from 'zustand'
import type { Cell } from '../cell/cell.ts'
import { useInstances } from '../cell/use-cell.ts'
import { GantryTiltNotice } from '../tilt/tilt-notice.tsx'

type CellTiltProps = { readonly cell: Cell; readonly className?: string }

/** Tells the user about a tilted gantry while a rebuilt plane is shown. Acquired images are right with any tilt. */
export function CellTilt({ cell, className }: CellTiltProps) {
  const instances = useInstances(cell)
  const { plane, loading, volume } = useStore(cell.reformat.state)
  if (!plane) return null
  return (
    <div className={className} data-on-image>
      <GantryTiltNotice seriesInstanceUID={cell.seriesUID} instances={instances} isLoading={loading} shown={volume?.tiltCorrection} />
    </div>
  )
}
