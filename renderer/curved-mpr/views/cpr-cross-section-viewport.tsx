import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { Size } from '#shared/geometry/view-place.ts'
import { greysFor } from '../reformat/raster.ts'
import { mirroringOf } from '../reformat/sides.ts'
import { frameAtPosition, sampleCprCrossSection } from '../reformat/straighten.ts'
import { curve } from '../state/centerline.ts'
import { viewSettings } from '../state/view-settings.ts'
import { drawCprCrossSectionToCanvas } from './draw-image.ts'
import { ReformatPane } from './reformat-pane.tsx'

/** The plane across the centre line at the position that is marked in the strips. */
export function CprCrossSectionViewport() {
  const { t } = useTranslation('viewer')
  const { volume, bundle, position } = useStore(curve)
  const { mode, windowLevel, zoom } = useStore(viewSettings)
  const image = useMemo(() => volume && bundle && sampleCprCrossSection(volume, bundle, position), [volume, bundle, position])
  const draw = volume && bundle && image && ((canvas: HTMLCanvasElement) => {
    const mirroring = mirroringOf('crossSection', frameAtPosition(bundle, position))
    drawCprCrossSectionToCanvas(canvas, image, { windowLevel: greysFor(volume, windowLevel), position, zoom, mirroring })
  })
  // A drag over the full height of the view goes along the whole line.
  const positionsFor = (pixels: number, { height }: Size) => (pixels / height) * ((bundle?.polyline.length ?? 1) - 1)
  return (
    <ReformatPane
      view="crossSection" label={t('curvedMpr.cprCrossSectionLabel')} draw={draw ?? undefined} positionsFor={positionsFor}
      hint={t(mode === 'scrub' ? 'curvedMpr.scrubHint' : 'curvedMpr.cprSliceScrollHint')}
    />
  )
}
