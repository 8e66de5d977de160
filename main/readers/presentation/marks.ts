/** The texts and shapes of a presentation state, as far as they lie on the pixels of an image. */
import { eachItem, type DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getFloat32Array, getString, getUint16 } from '#shared/dicom/dicom-values.ts'
import { MAX_GSPS_GRAPHICS, MAX_GSPS_POINTS_PER_GRAPHIC, MAX_GSPS_TEXT_CHARS } from '#shared/settings/limits.ts'
import type { ImageSelection, PresentationGraphic } from '#shared/dicom/object-records.ts'
import { referencedImages, type Reading } from './referenced-images.ts'

const ANNOTATIONS = 0x00700001
const LAYER = 0x00700002
const BOX_UNITS = 0x00700003
const ANCHOR_UNITS = 0x00700004
const SHAPE_UNITS = 0x00700005
const TEXT = 0x00700006
const TEXTS = 0x00700008
const SHAPES = 0x00700009
const BOX_TOP_LEFT = 0x00700010
const BOX_BOTTOM_RIGHT = 0x00700011
const ANCHOR = 0x00700014
const DIMENSIONS = 0x00700020
const POINT_COUNT = 0x00700021
const POINTS = 0x00700022
const SHAPE_TYPE = 0x00700023
const FILLED = 0x00700024

/**
 * What a single item says about itself. readMarks adds the layer and the images, which belong to
 * the whole annotation.
 */
type Mark = Omit<PresentationGraphic, 'layer' | keyof ImageSelection>

/**
 * The keys are upper case, as readShape looks them up. The function fits receives the declared
 * number of points, not of coordinates: an ellipse needs four points, thus eight numbers.
 */
const KINDS: Readonly<Record<string, { readonly kind: PresentationGraphic['kind']; readonly fits: (points: number) => boolean }>> = {
  POINT: { kind: 'point', fits: (points) => points === 1 },
  POLYLINE: { kind: 'polyline', fits: (points) => points >= 2 },
  INTERPOLATED: { kind: 'interpolated', fits: (points) => points >= 2 },
  CIRCLE: { kind: 'circle', fits: (points) => points === 2 },
  ELLIPSE: { kind: 'ellipse', fits: (points) => points === 4 },
}

/** The file's text, not longer than a mark may be. */
export function cappedText(dataSet: DicomDataSet, tag: number): string | undefined {
  const text = getString(dataSet, tag)
  // The ellipsis takes the last place, so a shortened text has exactly MAX_GSPS_TEXT_CHARS
  // characters.
  return text !== undefined && text.length > MAX_GSPS_TEXT_CHARS ? `${text.slice(0, MAX_GSPS_TEXT_CHARS - 1)}…` : text
}

export function readMarks(dataSet: DicomDataSet, reading: Reading): PresentationGraphic[] {
  const marks: PresentationGraphic[] = []
  for (const annotation of eachItem(dataSet, ANNOTATIONS)) {
    // Counts on from the images of the references. Once the limit is reached, an annotation that
    // names images gets undefined here and its marks are left out.
    const images = referencedImages(annotation, reading)
    if (!images) continue
    const layer = cappedText(annotation, LAYER) ?? null
    for (const mark of marksOf(annotation, reading)) {
      // Checked only when another valid mark has arrived, so a file with exactly the maximum is
      // not truncated. Returning also stops the generator: later items are not read and cannot set
      // partial.
      if (marks.length === MAX_GSPS_GRAPHICS) {
        reading.truncated = true
        return marks
      }
      marks.push({ ...mark, layer, ...images })
    }
  }
  return marks
}

/**
 * Yields one mark at a time, texts first, so within an annotation the shapes are the first to fall
 * to the limit.
 */
function* marksOf(annotation: DicomDataSet, reading: Reading): Generator<Mark> {
  for (const item of eachItem(annotation, TEXTS)) {
    const mark = readText(item, reading)
    if (mark) yield mark
  }
  for (const item of eachItem(annotation, SHAPES)) {
    const mark = readShape(item, reading)
    if (mark) yield mark
  }
}

/** Some marks belong to a spot of the screen, whatever part of the image is there. The viewer does not show them. */
function isOnScreen(item: DicomDataSet, units: number, reading: Reading): boolean {
  // Missing or unknown units count as belonging to the image. The call also sets partial, so it is
  // more than a question.
  if (getString(item, units)?.toUpperCase() !== 'DISPLAY') return false
  reading.partial = true
  return true
}

function pointAt(item: DicomDataSet, tag: number): readonly [number, number] | undefined {
  const [x, y] = getFloat32Array(item, tag)
  return Number.isFinite(x) && Number.isFinite(y) ? [x!, y!] : undefined
}

function readText(item: DicomDataSet, reading: Reading): Mark | undefined {
  const text = cappedText(item, TEXT)?.replaceAll(/\r\n?/g, '\n')
  if (!text) return undefined
  // An anchor takes precedence over the box. If it is on the screen or unreadable the text is
  // dropped, even if the box would have given a place.
  if (item.elements.has(ANCHOR)) {
    const anchor = isOnScreen(item, ANCHOR_UNITS, reading) ? undefined : pointAt(item, ANCHOR)
    return anchor && { kind: 'text', points: anchor, text, anchor }
  }
  // A text without any position is kept with no points. One that has only the lower right corner
  // goes on and is dropped, as only the upper left one is read.
  if (!item.elements.has(BOX_TOP_LEFT) && !item.elements.has(BOX_BOTTOM_RIGHT)) return { kind: 'text', points: [], text }
  const corner = isOnScreen(item, BOX_UNITS, reading) ? undefined : pointAt(item, BOX_TOP_LEFT)
  return corner && { kind: 'text', points: corner, text }
}

function readShape(item: DicomDataSet, reading: Reading): Mark | undefined {
  if (isOnScreen(item, SHAPE_UNITS, reading)) return undefined
  const type = getString(item, SHAPE_TYPE)?.toUpperCase()
  if (!type) return undefined
  const shape = Object.hasOwn(KINDS, type) ? KINDS[type] : undefined
  // An unknown type may be a real shape that the viewer lacks, hence partial; malformed shapes
  // further down go without a flag.
  if (!shape) {
    reading.partial = true
    return undefined
  }
  const declared = getUint16(item, POINT_COUNT) ?? 0
  const numbers = getFloat32Array(item, POINTS)
  // A missing count is 0, which fits no kind. Surplus numbers are tolerated, but two declared
  // points with two numbers fail, as 2 < 4.
  if (getUint16(item, DIMENSIONS) !== 2 || !shape.fits(declared) || numbers.length < 2 * declared) return undefined
  // Two numbers per point: with a limit of 10,000, a shape of 10,001 points keeps 20,000 numbers.
  const points = numbers.slice(0, 2 * Math.min(declared, MAX_GSPS_POINTS_PER_GRAPHIC))
  if (!points.every(Number.isFinite)) return undefined
  // Set only after the check for finite numbers, so a shape that is dropped does not report
  // truncation.
  if (declared > MAX_GSPS_POINTS_PER_GRAPHIC) reading.truncated = true
  // Compares the first point with the last one kept: 1, 1 at both ends of [1, 1, 5, 1, 5.5, 5, 1,
  // 1]. A polyline that was cut is judged by its new end.
  const isClosed = shape.kind === 'polyline' && points[0] === points.at(-2) && points[1] === points.at(-1)
  const isFilled = getString(item, FILLED)?.toUpperCase() === 'Y'
  return { kind: shape.kind, points, ...(isClosed && { closed: true }), ...(isFilled && { filled: true }) }
}
