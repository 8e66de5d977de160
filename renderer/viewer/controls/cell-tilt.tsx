import { useStore } from 'zustand'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { StackCell } from '../cell/stack-cell.ts'
import { GantryTiltNotice } from '../tilt/tilt-notice.tsx'

type CellTiltProps = {
  readonly cell: StackCell
  readonly seriesInstanceUID: string
  readonly instances: readonly InstanceRecord[]
  readonly className?: string
}

/** The acquired images are true however the gantry stood; what is cut from their volume may not be. */
export function CellTilt({ cell, seriesInstanceUID, instances, className }: CellTiltProps) {
  const { plane, loading, volume } = useStore(cell.reformat.state)
  if (!plane) return null
  return (
    <div className={className}>
      <GantryTiltNotice seriesInstanceUID={seriesInstanceUID} instances={instances} isLoading={loading} shown={volume?.tiltCorrection} />
    </div>
  )
}
