/**
 * Draws the lesions over the image. Shapes are made once for each image. When the image is moved or zoomed, a transform
 * takes them along.
 */
import { boxAround } from '#shared/geometry/box.ts'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import type { Polygon, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { lineAround, lineThrough, stackView, thinned, type CellView, type FeatureDrawing } from '../../imaging/index.ts'
import { formatMeasured, i18n } from '../../ui/index.ts'
import { setAttribute, svgElement } from '../../viewer/index.ts'
import { measuredIn, type MeasuredCell } from '../measured/measured-cell.ts'
import type { HandOnImage } from './follow-hand.ts'
import { labelsOn, outlineFill, ringsOn, savedShapesOn, shapesOn, type LineLabel, type Shape } from './lesion-shapes.ts'
import { imageOnScreen, placeAt } from './place.ts'
import { ADDS, TAKES } from './strokes.ts'

type Options = {
  readonly cell: MeasuredCell
  /** True while the panel for measuring is open. Only then can lesions be changed, and ghosts are shown. */
  readonly isOpen: boolean
}

function elementOf({ path, paint, takes }: Shape): SVGElement {
  const title = takes === 'ghost' ? [svgElement('title', {}, [i18n.t('viewer:volumeMeasure.slice.interpolate.clickToAccept')])] : []
  const effect = { 'vector-effect': 'non-scaling-stroke', 'stroke-linejoin': 'round', 'fill-rule': 'evenodd' }
  return svgElement('path', { d: path, ...effect, ...paint, ...(takes && { 'data-takes': takes }) }, title)
}

/** The transform from pixels of the image to pixels of the cell. */
function matrixOf(view: CellView): string | undefined {
  // The pixels are taken far apart, so that rounding errors stay small.
  const SIDE = 1000
  const [corner, right, below] = [view.placeOfPixel(0, 0), view.placeOfPixel(SIDE, 0), view.placeOfPixel(0, SIDE)]
  if (!corner || !right || !below) return undefined
  const [x, y] = corner
  return `matrix(${[(right[0] - x) / SIDE, (right[1] - y) / SIDE, (below[0] - x) / SIDE, (below[1] - y) / SIDE, x, y].join(' ')})`
}

/** The length of a line, which stands beside its right end. */
function lengthText({ axis, mm, color }: LineLabel, ends: readonly Point[]): FeatureDrawing['text'] {
  const [right] = ends.toSorted((a, b) => b[0] - a[0])
  return {
    texts: [mm === undefined ? axis.toUpperCase() : `${axis.toUpperCase()} ${formatMeasured(mm)} mm`],
    style: { fontPx: 13, weight: 600, color: `color-mix(in srgb, ${color} 45%, white)` },
    at: boxAround([right!]),
  }
}

export type LesionPicture = {
  draw(): void
  /** Shows these saved lesions beside those of the cell. */
  showSaved(records: readonly VolumeResultRecord[]): void
  /** What is drawn on the image, with the texts that belong to it. */
  drawings(): readonly FeatureDrawing[]
  /** A copy of the lesions on screen, for a picture of the cell. */
  copy(): SVGSVGElement | undefined
  /** Draws everything anew, after something other than the lesions has changed. */
  refresh(): void
}

export function createLesionPicture(svg: SVGSVGElement, { cell, isOpen }: Options, hand: () => HandOnImage | undefined): LesionPicture {
  const [drawn, begun, brush] = ['g', 'g', 'g'].map((tag) => svgElement(tag, {})) as [SVGElement, SVGElement, SVGElement]
  svg.replaceChildren(drawn, begun, brush)
  let before: readonly unknown[] = []
  let saved: readonly VolumeResultRecord[] = []

  const draw = () => {
    const view = stackView(cell.viewportId)
    const shown = imageOnScreen(cell)
    const matrix = view && shown && matrixOf(view)
    svg.toggleAttribute('hidden', !matrix)
    if (!matrix) return
    const { uid } = shown
    const state = measuredIn(cell)
    const now = [uid, state.lesions, state.activeId, state.stack, outlineFill.getState(), saved]
    if (now.some((value, index) => value !== before[index])) {
      before = now
      drawn.replaceChildren(...[...savedShapesOn(uid, saved), ...shapesOn(uid, state, isOpen)].map(elementOf))
    }
    for (const group of [drawn, begun]) setAttribute(group, 'transform', matrix)
    begun.replaceChildren(...(hand()?.draft(uid) ?? []).map(elementOf))
    brush.replaceChildren(...brushOf(view))
  }

  /** The lines on screen, with their lengths. What the hand has not finished moves no text. */
  const drawings = (): readonly FeatureDrawing[] => {
    const [view, shown] = [stackView(cell.viewportId), imageOnScreen(cell)]
    if (!view || !shown) return []
    const state = measuredIn(cell)
    const onScreen = (points: Polygon) => thinned(points).flatMap(([x, y]) => {
      const place = view.placeOfPixel(x, y)
      return place ? [place] : []
    })
    return [
      ...ringsOn(shown.uid, state, saved).map((ring, index) => ({ id: `ring ${index}`, ...lineAround(onScreen(ring)) })),
      ...labelsOn(shown.uid, state).map((label, index) => {
        const ends = onScreen([label.line.from, label.line.to])
        return { id: `length ${index}`, ...lineThrough(ends), text: lengthText(label, ends) }
      }),
    ]
  }

  /** The brush is drawn as large as what it paints. Its size is fixed in mm. */
  const brushOf = (view: CellView): SVGElement[] => {
    const brush = hand()?.brush()
    const place = brush && placeAt(cell, brush.at)
    if (!brush || !place?.image.pixelSpacing) return []
    const [x, y] = view.placeOfPixel(...place.at) ?? []
    const side = view.placeOfPixel(place.at[0] + brush.diameterMm / 2 / place.image.pixelSpacing[1], place.at[1])
    if (x === undefined || y === undefined || !side) return []
    const radius = Math.max(2, distanceInView(side, [x, y]))
    const arm = Math.max(4, radius * 0.6)
    const stroke = brush.change === 'add' ? ADDS : TAKES
    const sign = `M${x - arm} ${y}H${x + arm}${brush.change === 'add' ? `M${x} ${y - arm}V${y + arm}` : ''}`
    return [
      svgElement('circle', { cx: x, cy: y, r: radius, stroke, 'stroke-width': 1.5, fill: stroke, 'fill-opacity': 0.08 }),
      svgElement('path', { d: sign, stroke, 'stroke-width': Math.max(1.5, Math.min(4, radius * 0.12)) }),
    ]
  }

  return {
    draw,
    drawings,
    showSaved(records) {
      saved = records
      draw()
    },
    refresh() {
      before = []
      draw()
    },
    copy() {
      draw()
      if (svg.hasAttribute('hidden') || drawn.childElementCount === 0) return undefined
      const { clientWidth, clientHeight } = svg
      return svgElement('svg', { viewBox: `0 0 ${clientWidth} ${clientHeight}` }, [drawn.cloneNode(true)]) as SVGSVGElement
    },
  }
}
