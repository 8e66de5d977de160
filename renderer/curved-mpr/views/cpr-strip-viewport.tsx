import type { PointerEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { Size } from '#shared/geometry/view-place.ts'
import { placeIn } from '../../volume-window/index.ts'
import { computeCprViewportLayout, lengthInStrip, stripPointAt } from '../reformat/layout.ts'
import { greysFor } from '../reformat/raster.ts'
import { mirroringOf } from '../reformat/sides.ts'
import { frameAtPosition } from '../reformat/straighten.ts'
import { curve } from '../state/centerline.ts'
import { addEnd, lengths, moveEnd, type StripView } from '../state/lengths.ts'
import { viewSettings } from '../state/view-settings.ts'
import { followDrag } from './drag.ts'
import { drawCprImageToCanvas, drawMeasurement } from './draw-image.ts'
import { ReformatPane } from './reformat-pane.tsx'
import { sizeOf } from './size-of.ts'

/** A hand that only trembles in a click stays within this distance, and a finger, which rolls as it taps, within the second one. */
const [DRAG_PX, FINGER_DRAG_PX] = [6, 15]

/**
 * A strip shows what lies along the centre line as if the line were straight: `coronal` from side to side, `sagittal`
 * from front to back.
 */
export function CprStripViewport({ view }: { readonly view: StripView }) {
  const { t } = useTranslation('viewer')
  const { volume, bundle, position } = useStore(curve)
  const image = bundle?.[view] ?? null
  const { mode, windowLevel, zoom } = useStore(viewSettings)
  const ends = useStore(lengths, (state) => state.ends[view])
  const isMeasuring = mode === 'measure'

  const [from, to] = ends ?? []
  // With a point in every language, as all lengths that are measured on an image.
  const length = from && to && `${lengthInStrip(from, to).toFixed(1)} mm`
  const draw = volume && bundle && image && ((canvas: HTMLCanvasElement) => {
    const mirroring = mirroringOf(view, frameAtPosition(bundle, position))
    const layout = drawCprImageToCanvas(canvas, image, { windowLevel: greysFor(volume, windowLevel), position, zoom, mirroring })
    if (layout && ends) drawMeasurement(canvas, image, layout, ends, length)
  })
  const measure = (event: PointerEvent<HTMLCanvasElement>) => {
    if (!image) return
    const { currentTarget: canvas, clientX, clientY } = event
    const layout = computeCprViewportLayout(image, sizeOf(canvas), position, zoom)
    const pointAt = (pointer: Parameters<typeof placeIn>[1]) => stripPointAt(image, layout, placeIn(canvas, pointer))
    addEnd(view, pointAt(event))
    // Lengths are dragged from end to end in all other windows. Here, too, and not only clicked.
    const still = event.pointerType === 'touch' ? FINGER_DRAG_PX : DRAG_PX
    let isDragged = false
    followDrag(event, (moved) => {
      isDragged ||= Math.hypot(moved.clientX - clientX, moved.clientY - clientY) > still
      if (isDragged) moveEnd(view, pointAt(moved))
    })
  }
  const rowsFor = (pixels: number, size: Size) => {
    if (!image) return 0
    return (pixels / computeCprViewportLayout(image, size, position, zoom).scaleY) * (image.superiorFirst ? 1 : -1)
  }
  const hint = isMeasuring ? 'curvedMpr.measureHint' : mode === 'scrub' ? 'curvedMpr.scrubHint' : 'curvedMpr.cprSliceScrollHint'
  return (
    <ReformatPane
      view={view} label={t(view === 'coronal' ? 'curvedMpr.cprCoronalLabel' : 'curvedMpr.cprSagittalLabel')} draw={draw ?? undefined}
      positionsFor={rowsFor} onMeasure={isMeasuring ? measure : undefined} hint={t(hint)} description={length}
    />
  )
}
