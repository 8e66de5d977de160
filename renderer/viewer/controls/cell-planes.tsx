import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { mprEligibilityErrorI18n } from '#shared/studies/volume-eligibility.ts'
import { acquisitionPlaneFromInstances, otherPlanesRefusal } from '../state/cell-plane.ts'
import { useIsActive } from '../cell/use-cell.ts'
import { keepKeysOn } from './keep-keys-on.ts'
import { PlaneOrientationControl } from './plane-control.tsx'
import type { Cell } from '../cell/cell.ts'

type CellPlanesProps = {
  readonly cell: Cell
  readonly element: HTMLDivElement
  readonly className?: string
}

/** Lets the user choose among axial, sagittal and coronal planes. Shows nothing if the series has no volume. */
export function CellPlanes({ cell, element, className }: CellPlanesProps) {
  const { t } = useTranslation('viewer')
  const isActive = useIsActive(cell)
  const series = useStore(cell.listed, (listed) => listed.series)
  const { instances, modality } = series
  const { plane, loading } = useStore(cell.reformat.state)
  const isReady = useStore(cell.loader.state, ({ phase }) => phase === 'ready')
  const refusal = useMemo(() => otherPlanesRefusal(series), [series])
  const nativePlane = useMemo(() => acquisitionPlaneFromInstances(instances), [instances])
  if (!nativePlane && refusal) return null
  const ownPlane = nativePlane ?? 'axial'
  return (
    <div className={className} onMouseDown={keepKeysOn(element)}>
      <PlaneOrientationControl
        selected={plane ?? ownPlane}
        nativePlane={ownPlane}
        loading={loading}
        disabled={!isActive}
        refusal={refusal && t(refusal, mprEligibilityErrorI18n(modality))}
        onSelect={(next) => isReady && cell.reformat.show(next === ownPlane ? null : next)}
      />
    </div>
  )
}
