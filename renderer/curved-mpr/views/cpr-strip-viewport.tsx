import { useRef, useState, type PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { formatNumber } from '../../ui/index.ts'
import type { CprImage } from '../reformat/cpr-image.ts'
import { lengthInStrip, stripPointAt, type CprViewportLayout, type StripPoint } from '../reformat/layout.ts'
import { mirroringOf } from '../reformat/sides.ts'
import { frameAtPosition } from '../reformat/straighten.ts'
import { curve } from '../state/centerline.ts'
import { looks } from '../state/modes.ts'
import { drawCprImageToCanvas, drawMeasurement } from './draw-image.ts'
import { ReformatPane } from './reformat-pane.tsx'
import { useImageCanvas } from './use-image-canvas.ts'

/** Belongs to the image that it was made on. */
type Measurement = { readonly on: CprImage; readonly points: readonly StripPoint[] }

/** What lies along the centre line, straight: from one side to the other, or from the front to the back. */
export function CprStripViewport({ view }: { readonly view: 'coronal' | 'sagittal' }) {
  const { t } = useTranslation('viewer')
  const { bundle, position } = useStore(curve)
  const image = bundle?.[view] ?? null
  const { mode, windowLevel, zoom } = useStore(looks)
  const layout = useRef<CprViewportLayout>(undefined)
  const [measurement, setMeasurement] = useState<Measurement>()
  const isMeasuring = mode === 'measure'
  if (measurement && (!isMeasuring || measurement.on !== image)) setMeasurement(undefined)

  const [from, to] = measurement?.points ?? []
  const length = from && to && `${formatNumber(lengthInStrip(from, to), { decimals: 1 })} mm`
  const canvas = useImageCanvas((on) => {
    if (!bundle || !image) return
    const mirroring = mirroringOf(view, frameAtPosition(bundle, position))
    layout.current = drawCprImageToCanvas(on, image, { windowLevel, position, zoom, mirroring })
    if (layout.current && measurement) drawMeasurement(on, image, layout.current, measurement.points, length)
  })
  const measure = ({ nativeEvent: { offsetX, offsetY } }: PointerEvent) => {
    if (!image || !layout.current) return
    const point = stripPointAt(image, layout.current, [offsetX, offsetY])
    setMeasurement({ on: image, points: from && !to ? [from, point] : [point] })
  }
  const rowsFor = (pixels: number) => (pixels / (layout.current?.scaleY ?? 1)) * (image?.superiorFirst ? 1 : -1)
  const hint = isMeasuring ? 'curvedMpr.measureHint' : mode === 'scrub' ? 'curvedMpr.scrubHint' : 'curvedMpr.cprSliceScrollHint'
  return (
    <ReformatPane
      view={view} label={t(view === 'coronal' ? 'curvedMpr.cprCoronalLabel' : 'curvedMpr.cprSagittalLabel')} image={image} canvas={canvas}
      positionsFor={rowsFor} onMeasure={isMeasuring ? measure : undefined} hint={t(hint)} description={length}
    />
  )
}
