import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { mprEligibilityErrorI18n } from '#shared/studies/series-eligibility.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { headerOfImage, imageIdsOfInstance, numbersOf } from '../../imaging/index.ts'
import { acquisitionPlaneFromInstances, acquisitionPlaneFromIop, otherPlanesRefusal } from '../state/cell-plane.ts'
import { useIsActive } from '../cell/use-cell.ts'
import { keepKeysOn } from './keep-keys-on.ts'
import { PlaneOrientationControl } from './plane-control.tsx'
import type { Cell } from '../cell/cell.ts'

type CellPlanesProps = {
  readonly cell: Cell
  readonly element: HTMLDivElement
  readonly className?: string
}

/** A volume in one file says only with its frames how they lie: known once it has been read. */
function planeOfFrames([file]: readonly InstanceRecord[]) {
  const header = file && headerOfImage(imageIdsOfInstance(file)[0]!)
  return acquisitionPlaneFromIop(numbersOf(header?.ImageOrientationPatient))
}

/** The choice of planes, where the images of the series lie in one. */
export function CellPlanes({ cell, element, className }: CellPlanesProps) {
  const { t } = useTranslation('viewer')
  const isActive = useIsActive(cell)
  const series = useStore(cell.listed, (listed) => listed.series)
  const { instances, modality } = series
  const { plane, loading } = useStore(cell.reformat.state)
  const isReady = useStore(cell.loader.state, ({ phase }) => phase === 'ready')
  const refusal = useMemo(() => otherPlanesRefusal(series), [series])
  const statedPlane = useMemo(() => acquisitionPlaneFromInstances(instances), [instances])
  const nativePlane = statedPlane ?? planeOfFrames(instances)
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
