import { useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { mirroringOf } from '../reformat/sides.ts'
import { frameAtPosition, sampleCprCrossSection } from '../reformat/straighten.ts'
import { curve } from '../state/centerline.ts'
import { looks } from '../state/modes.ts'
import { drawCprCrossSectionToCanvas } from './draw-image.ts'
import { ReformatPane } from './reformat-pane.tsx'
import { useImageCanvas } from './use-image-canvas.ts'

/** The plane across the centre line at the position that the strips are marked at. */
export function CprCrossSectionViewport() {
  const { t } = useTranslation('viewer')
  const { volume, bundle, position } = useStore(curve)
  const { mode, windowLevel, zoom } = useStore(looks)
  const image = useMemo(() => volume && bundle && sampleCprCrossSection(volume, bundle, position), [volume, bundle, position])
  const canvas = useImageCanvas((on) => {
    if (!bundle || !image) return
    const mirroring = mirroringOf('crossSection', frameAtPosition(bundle, position))
    drawCprCrossSectionToCanvas(on, image, { windowLevel, position, zoom, mirroring })
  })
  // The whole line lies between its upper and its lower edge.
  const positionsFor = (pixels: number) => (pixels / Math.max(1, canvas.current?.clientHeight ?? 1)) * ((bundle?.polyline.length ?? 1) - 1)
  return (
    <ReformatPane
      view="crossSection" label={t('curvedMpr.cprCrossSectionLabel')} image={image} canvas={canvas} positionsFor={positionsFor}
      hint={t(mode === 'scrub' ? 'curvedMpr.scrubHint' : 'curvedMpr.cprSliceScrollHint')}
    />
  )
}
