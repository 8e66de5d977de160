import { useMemo } from 'react'
import { useStore } from 'zustand'
import { acquisitionPlaneFromInstances, canRebuildPlanes } from '../state/cell-plane.ts'
import { useIsActive } from '../cell/use-cell.ts'
import { PlaneOrientationControl } from './plane-control.tsx'
import type { Cell } from '../cell/cell.ts'

type CellPlanesProps = {
  readonly cell: Cell
  readonly className?: string
}

/** Lets the user choose among axial, sagittal and coronal planes. Shows nothing if the series makes no volume. */
export function CellPlanes({ cell, className }: CellPlanesProps) {
  const isActive = useIsActive(cell)
  const series = useStore(cell.listed, (listed) => listed.series)
  const { plane, loading } = useStore(cell.reformat.state)
  const isReady = useStore(cell.loader.state, ({ phase }) => phase === 'ready')
  const canRebuild = useMemo(() => canRebuildPlanes(series), [series])
  const ownPlane = useMemo(() => acquisitionPlaneFromInstances(series.instances) ?? 'axial', [series])
  // The scan may add images that make a volume impossible. From a plane already on screen there must be a way back.
  if (!canRebuild && !plane) return null
  return (
    <div className={className} data-on-image>
      <PlaneOrientationControl
        selected={plane ?? ownPlane}
        nativePlane={ownPlane}
        loading={loading}
        disabled={!isActive}
        onSelect={(next) => isReady && cell.reformat.show(next === ownPlane ? null : next)}
      />
    </div>
  )
}
