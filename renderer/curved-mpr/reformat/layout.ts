/** Which part of an image is drawn where on its canvas. Lengths in CSS pixels. */
import type { Point, Size } from '#shared/geometry/view-place.ts'
import type { CprImage } from './cpr-image.ts'

/** The most pixels that a sample may fill before the user zooms. */
const MAX_SCALE = 1.25
export const CPR_ZOOM_MIN = 0.5
export const CPR_ZOOM_MAX = 6
export const CPR_ZOOM_STEP = 1.25
/** A sample may be drawn this many times as high as it is wide. */
const [LEAST_ASPECT, MOST_ASPECT] = [0.25, 8]

export type CprPlacement = {
  /** How many pixels wide a column of samples is drawn. `scaleY` says how high a row is. */
  readonly scale: number
  readonly scaleY: number
  readonly startCol: number
  readonly startRow: number
  /** The rectangle of the canvas that the image fills. */
  readonly x: number
  readonly y: number
  readonly drawW: number
  readonly drawH: number
}

export type CprViewportLayout = CprPlacement & {
  /** The row of the strip that belongs to the position along the line. */
  readonly displayRow: number
  readonly rowsToDraw: number
  /** The first row on screen when the strip is scrolled to its end; 0 if the whole strip fits. */
  readonly maxScrollRow: number
}

export const clampCprSliceIndex = (index: number, total: number): number => Math.min(Math.max(0, total - 1), Math.max(0, Math.round(index)))

/** How many positions along the line one notch of the wheel goes. */
export const cprWheelStep = (total: number, isFine: boolean): number => (isFine ? 1 : Math.max(5, Math.round(total / 40)))

/** How much taller a row is drawn than a column is wide, so that the image keeps its true proportions. */
export function cprRowAspect({ spacingAlongMm, spacingAcrossMm }: CprImage): number {
  const aspect = spacingAlongMm / spacingAcrossMm
  return Math.min(MOST_ASPECT, Math.max(LEAST_ASPECT, Number.isFinite(aspect) && aspect > 0 ? aspect : 1))
}

function scaleFor({ width, height }: CprImage, canvas: Size, userZoom: number, aspect: number): number {
  const fit = Math.min(canvas.width / width, canvas.height / (height * aspect))
  return Math.min(fit, MAX_SCALE) * Math.min(CPR_ZOOM_MAX, Math.max(CPR_ZOOM_MIN, userZoom))
}

/** The number of samples that are drawn: all of them, or as many as fit. */
const roomFor = (count: number, scale: number, room: number) => (count * scale > room ? Math.max(1, Math.ceil(room / scale)) : count)

/** Where the samples lie on the canvas. If not all of them fit, those in the middle are drawn. */
function centred(count: number, scale: number, room: number) {
  const drawn = roomFor(count, scale, room)
  return { start: Math.max(0, Math.floor((count - drawn) / 2)), length: drawn * scale, at: (room - drawn * scale) / 2 }
}

/**
 * A strip scrolls with the position along the line, so that its row stays in the middle unless one end of the strip is
 * near.
 */
export function computeCprViewportLayout(image: CprImage, canvas: Size, sliceIndex: number, userZoom: number): CprViewportLayout {
  const { height } = image
  const aspect = cprRowAspect(image)
  const scale = scaleFor(image, canvas, userZoom, aspect)
  const scaleY = scale * aspect
  const columns = centred(image.width, scale, canvas.width)
  const displayRow = rowOfPosition(image, clampCprSliceIndex(sliceIndex, height))
  const visible = roomFor(height, scaleY, canvas.height)
  const maxScrollRow = height - visible
  const startRow = Math.min(maxScrollRow, Math.max(0, Math.round(displayRow - visible / 2)))
  const drawH = visible * scaleY
  return {
    scale, scaleY, displayRow, maxScrollRow, startRow,
    rowsToDraw: visible, startCol: columns.start,
    x: columns.at, drawW: columns.length, y: (canvas.height - drawH) / 2, drawH,
  }
}

/** A cross-section is always centred on the line. */
export function computeCrossSectionLayout(image: CprImage, canvas: Size, userZoom: number): CprPlacement {
  const scale = scaleFor(image, canvas, userZoom, 1)
  const columns = centred(image.width, scale, canvas.width)
  const rows = centred(image.height, scale, canvas.height)
  return {
    scale, scaleY: scale, startCol: columns.start, startRow: rows.start,
    x: columns.at, y: rows.at, drawW: columns.length, drawH: rows.length,
  }
}

/** Converts a position along the line into a row of the strip, and a row into a position. */
const rowOfPosition = ({ height, superiorFirst }: CprImage, position: number): number => (superiorFirst ? position : height - 1 - position)

/**
 * A point of a strip in mm, to the right of and below its first sample. Marks are kept like this, so that zooming and
 * scrolling do not move them off what they mark.
 */
export type StripPoint = { readonly across: number; readonly along: number }

export function stripPointAt({ spacingAcrossMm, spacingAlongMm }: CprImage, layout: CprPlacement, [x, y]: Point): StripPoint {
  return {
    across: ((x - layout.x) / layout.scale + layout.startCol - 0.5) * spacingAcrossMm,
    along: ((y - layout.y) / layout.scaleY + layout.startRow - 0.5) * spacingAlongMm,
  }
}

export function placeOfStripPoint({ spacingAcrossMm, spacingAlongMm }: CprImage, layout: CprPlacement, { across, along }: StripPoint): Point {
  return [
    layout.x + (across / spacingAcrossMm + 0.5 - layout.startCol) * layout.scale,
    layout.y + (along / spacingAlongMm + 0.5 - layout.startRow) * layout.scaleY,
  ]
}

export const lengthInStrip = (from: StripPoint, to: StripPoint): number => Math.hypot(to.across - from.across, to.along - from.along)
