/** Draws the images of the centre line on their canvases, with the marks on them. Lengths in CSS pixels. */
import type { Point, Size } from '#shared/geometry/view-place.ts'
import { coversIn, keepReadable } from '../../imaging/index.ts'
import type { CprImage } from '../reformat/cpr-image.ts'
import {
  computeCprViewportLayout, computeCrossSectionLayout, placeOfStripPoint, type CprPlacement, type CprViewportLayout, type StripPoint,
} from '../reformat/layout.ts'
import { rasterizeCprRegion, type CprWindowLevel } from '../reformat/raster.ts'
import type { Mirroring } from '../reformat/sides.ts'
import { sizeOf } from './size-of.ts'

const MARKER = 'rgba(255, 200, 80, 0.95)'
const SCROLL_TRACK = 'rgba(255, 255, 255, 0.15)'
const SCROLL_THUMB = 'rgba(255, 200, 80, 0.9)'
const MEASUREMENT = 'rgb(80, 200, 255)'
const MEASUREMENT_TEXT = 'rgb(200, 240, 255)'
const CROSS_ARM = 8
/** The scroll indicator at the right edge of a strip. */
const [SCROLL_WIDTH, SCROLL_MARGIN, LEAST_THUMB] = [3, 8, 12]

type CprLook = {
  readonly windowLevel: CprWindowLevel
  readonly position: number
  readonly zoom: number
  readonly mirroring: Mirroring
}

type Target = { readonly context: CanvasRenderingContext2D; readonly size: Size }

/** Makes the canvas as fine as the screen and fills it with black. */
function blank(canvas: HTMLCanvasElement): Target | undefined {
  const scale = window.devicePixelRatio || 1
  const size = sizeOf(canvas)
  const [width, height] = [Math.max(1, Math.floor(size.width * scale)), Math.max(1, Math.floor(size.height * scale))]
  // Setting the size of a canvas clears its memory and takes new one, even if the size stays the same.
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
  const context = canvas.getContext('2d')
  if (!context) return undefined
  context.setTransform(scale, 0, 0, scale, 0, 0)
  context.fillStyle = '#000'
  context.fillRect(0, 0, size.width, size.height)
  return { context, size }
}

/**
 * Only what lies on a canvas can be drawn scaled. This one is kept out of the graphics memory, so that it survives the
 * loss of the graphics.
 */
const buffer = new OffscreenCanvas(1, 1).getContext('2d', { willReadFrequently: true })!

function drawSamples({ context, size }: Target, image: CprImage, { windowLevel, mirroring }: CprLook, layout: CprPlacement): void {
  const { left, top, width, height, pixels } = rasterizeCprRegion(image, windowLevel, layout, size, mirroring)
  if (buffer.canvas.width < width) buffer.canvas.width = width
  if (buffer.canvas.height < height) buffer.canvas.height = height
  buffer.putImageData(new ImageData(pixels, width, height), 0, 0)
  context.drawImage(buffer.canvas, 0, 0, width, height, left, top, width, height)
}

function drawLine(context: CanvasRenderingContext2D, colour: string, width: number, ...ends: readonly (readonly [Point, Point])[]): void {
  context.strokeStyle = colour
  context.lineWidth = width
  context.beginPath()
  for (const [from, to] of ends) {
    context.moveTo(...from)
    context.lineTo(...to)
  }
  context.stroke()
}

function drawScrollIndicator({ context, size }: Target, { height }: CprImage, { maxScrollRow, startRow, rowsToDraw }: CprViewportLayout): void {
  if (maxScrollRow === 0) return
  const track = size.height - 2 * SCROLL_MARGIN
  const thumb = Math.max(LEAST_THUMB, (track * rowsToDraw) / height)
  const x = size.width - 2 * SCROLL_WIDTH
  context.fillStyle = SCROLL_TRACK
  context.fillRect(x, SCROLL_MARGIN, SCROLL_WIDTH, track)
  context.fillStyle = SCROLL_THUMB
  context.fillRect(x, SCROLL_MARGIN + (startRow / maxScrollRow) * (track - thumb), SCROLL_WIDTH, thumb)
}

/** Answers where the image lies on the canvas, or nothing if the canvas cannot be drawn on. */
export function drawCprImageToCanvas(canvas: HTMLCanvasElement, image: CprImage, look: CprLook): CprViewportLayout | undefined {
  const target = blank(canvas)
  if (!target) return undefined
  const layout = computeCprViewportLayout(image, target.size, look.position, look.zoom)
  drawSamples(target, image, look, layout)
  const y = layout.y + (layout.displayRow - layout.startRow + 0.5) * layout.scaleY
  drawLine(target.context, MARKER, 1.5, [[layout.x, y], [layout.x + layout.drawW, y]])
  drawScrollIndicator(target, image, layout)
  return layout
}

export function drawCprCrossSectionToCanvas(canvas: HTMLCanvasElement, image: CprImage, look: CprLook): void {
  const target = blank(canvas)
  if (!target) return
  const layout = computeCrossSectionLayout(image, target.size, look.zoom)
  drawSamples(target, image, look, layout)
  const [x, y] = [layout.x + layout.drawW / 2, layout.y + layout.drawH / 2]
  drawLine(target.context, SCROLL_THUMB, 1.5, [[x - CROSS_ARM, y], [x + CROSS_ARM, y]], [[x, y - CROSS_ARM], [x, y + CROSS_ARM]])
}

/** Draws the measurement onto a strip that has just been drawn. */
export function drawMeasurement(canvas: HTMLCanvasElement, image: CprImage, layout: CprViewportLayout, points: readonly StripPoint[], text: string | undefined): void {
  const context = canvas.getContext('2d')
  if (!context) return
  const places = points.map((point) => placeOfStripPoint(image, layout, point))
  context.fillStyle = MEASUREMENT
  for (const [x, y] of places) {
    context.beginPath()
    context.arc(x, y, 4, 0, 2 * Math.PI)
    context.fill()
  }
  const [from, to] = places
  if (!from || !to || text === undefined) return
  drawLine(context, MEASUREMENT, 2, [from, to])
  context.font = '12px system-ui, sans-serif'
  const width = context.measureText(text).width + 8
  const above = { x: (from[0] + to[0] - width) / 2, y: (from[1] + to[1]) / 2 - 18, width, height: 16 }
  const place = keepReadable(above, canvas, coversIn(canvas.closest('section')!))
  // Half a figure could be taken for another one, so it is rather left out.
  if (!place) return
  context.fillStyle = 'rgba(0, 0, 0, 0.7)'
  context.fillRect(place.x, place.y, width, place.height)
  context.fillStyle = MEASUREMENT_TEXT
  context.fillText(text, place.x + 4, place.y + 12)
}
