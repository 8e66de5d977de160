import { useMemo } from 'react'
import { useStore } from 'zustand'
import type { InstanceRecord } from '#shared/instance-record.ts'
import { acquisitionPlaneFromInstances, hasOtherPlanes } from '../state/cell-plane.ts'
import { keepKeysOn } from './keep-keys-on.ts'
import { PlaneOrientationControl } from './plane-control.tsx'
import type { StackCell } from '../cell/stack-cell.ts'

type CellPlanesProps = {
  readonly cell: StackCell
  readonly element: HTMLDivElement
  readonly instances: readonly InstanceRecord[]
  readonly isActive: boolean
  readonly className?: string
}

/** The choice of planes, where the series has more than the one it was acquired in. */
export function CellPlanes({ cell, element, instances, isActive, className }: CellPlanesProps) {
  const { plane, loading } = useStore(cell.reformat.state)
  const isReady = useStore(cell.loader.state, ({ phase }) => phase === 'ready')
  const isOffered = useMemo(() => hasOtherPlanes(instances), [instances])
  const nativePlane = useMemo(() => acquisitionPlaneFromInstances(instances) ?? 'axial', [instances])
  if (!isOffered) return null
  return (
    <div className={className} onMouseDown={keepKeysOn(element)}>
      <PlaneOrientationControl
        selected={plane ?? nativePlane}
        nativePlane={nativePlane}
        loading={loading}
        disabled={!isActive}
        onSelect={(next) => isReady && cell.reformat.show(next === nativePlane ? null : next, element, instances)}
      />
    </div>
  )
}
