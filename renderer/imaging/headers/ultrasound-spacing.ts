/**
 * Finds the size of an ultrasound image's pixels. Scanners state it in one of three attributes. Where these are silent
 * or disagree the image counts as uncalibrated, and measurements on it are in pixels.
 */
import { numbersOf, positivePair, type ImageHeader } from './header-values.ts'

type SpacingSource = 'pixelSpacing' | 'imagerPixelSpacing' | 'ultrasoundRegion'

type UltrasoundSpacing =
  | { readonly status: 'calibrated'; readonly rowMm: number; readonly columnMm: number; readonly source: SpacingSource }
  | { readonly status: 'uncalibrated'; readonly reason: 'missing' | 'invalid' | 'ambiguous' }

/** The size of a pixel in mm. */
export type Scale = { readonly rowMm: number; readonly columnMm: number }

const STATED = [['PixelSpacing', 'pixelSpacing'], ['ImagerPixelSpacing', 'imagerPixelSpacing']] as const
const TISSUE = 1
const CENTIMETRES = 3
const MM_PER_CM = 10
/** Scanners round the same scale differently from region to region. */
const SAME_SCALE_FRACTION = 0.001

const EDGES = ['RegionLocationMinX0', 'RegionLocationMinY0', 'RegionLocationMaxX1', 'RegionLocationMaxY1'] as const

/** The toolkit gives a sequence of one item as that item. */
function itemsOf(sequence: unknown): ImageHeader[] {
  if (typeof sequence !== 'object' || sequence === null) return []
  if ('PhysicalDeltaX' in sequence || 'RegionDataType' in sequence) return [sequence as ImageHeader]
  return Array.from(sequence as ArrayLike<ImageHeader | null>).map((item) => item ?? {})
}

const numberOf = (value: unknown) => numbersOf(value)[0]

const unitsOf = (region: ImageHeader) => [region.PhysicalUnitsXDirection, region.PhysicalUnitsYDirection].map(numberOf)

function regionScale(region: ImageHeader): Scale | undefined {
  if (unitsOf(region).some((unit) => unit !== CENTIMETRES)) return undefined
  // The sign of a delta only tells the direction in which it counts.
  const columnMm = Math.abs(numberOf(region.PhysicalDeltaX) ?? 0) * MM_PER_CM
  const rowMm = Math.abs(numberOf(region.PhysicalDeltaY) ?? 0) * MM_PER_CM
  return rowMm > 0 && columnMm > 0 ? { rowMm, columnMm } : undefined
}

const same = (a: number, b: number) => Math.abs(a - b) <= SAME_SCALE_FRACTION * Math.max(a, b)

export const sameScale = (one: Scale, other: Scale): boolean => same(one.rowMm, other.rowMm) && same(one.columnMm, other.columnMm)

const isTissue = (region: ImageHeader) => numberOf(region.RegionDataType) === TISSUE

export function ultrasoundSpacing(header: ImageHeader): UltrasoundSpacing {
  for (const [keyword, source] of STATED) {
    const [rowMm, columnMm] = positivePair(header[keyword]) ?? []
    if (rowMm && columnMm) return { status: 'calibrated', rowMm, columnMm, source }
  }

  const regions = itemsOf(header.SequenceOfUltrasoundRegions)
  if (regions.length === 0) return { status: 'uncalibrated', reason: 'missing' }
  const ofTissue = regions.filter(isTissue)
  const scales = (ofTissue.length > 0 ? ofTissue : regions).map(regionScale)
  if (scales.every((scale) => scale === undefined)) return { status: 'uncalibrated', reason: 'invalid' }
  const [first] = scales
  const agree = scales.every((scale) => first && scale && sameScale(scale, first))
  if (!first || !agree) return { status: 'uncalibrated', reason: 'ambiguous' }
  return { status: 'calibrated', ...first, source: 'ultrasoundRegion' }
}

type Pixel = readonly [column: number, row: number]

function holds(region: ImageHeader, [column, row]: Pixel): boolean {
  const [left = NaN, top = NaN, right = NaN, bottom = NaN] = EDGES.map((edge) => numberOf(region[edge]))
  return column >= left && row >= top && column <= right + 1 && row <= bottom + 1
}

/** This bit of a region's flags says that other regions cover it. */
const LIES_BEHIND = 1

const liesBehind = (region: ImageHeader) => ((numberOf(region.RegionFlags) ?? 0) & LIES_BEHIND) !== 0

/** The regions that a pixel may belong to. Where some cover others, only those in front. */
function regionsAt(header: ImageHeader, pixel: Pixel): readonly ImageHeader[] {
  const around = itemsOf(header.SequenceOfUltrasoundRegions).filter((region) => holds(region, pixel))
  const inFront = around.filter((region) => !liesBehind(region))
  return inFront.length > 0 ? inFront : around
}

/**
 * The scale of the region that all of these pixels lie in. Answers undefined where the regions of the image do not differ
 * in their scale, since then that of the image holds.
 */
export function regionScaleAt(header: ImageHeader, pixels: readonly Pixel[]): Scale | undefined {
  const regions = itemsOf(header.SequenceOfUltrasoundRegions).flatMap((region) => {
    const scale = regionScale(region)
    return scale ? [{ region, scale }] : []
  })
  if (regions.every(({ scale }) => sameScale(scale, regions[0]!.scale))) return undefined
  const atPixels = pixels.map((pixel) => regionsAt(header, pixel))
  const around = regions.filter(({ region }) => atPixels.every((each) => each.includes(region)))
  return (around.find(({ region }) => isTissue(region)) ?? around[0])?.scale
}

/** Whether these pixels lie in several regions whose scales differ, so that no scale holds for all of them. */
export function liesAcrossScales(header: ImageHeader, pixels: readonly Pixel[]): boolean {
  if (regionScaleAt(header, pixels)) return false
  const scales = pixels.flatMap((pixel) => regionScaleAt(header, [pixel]) ?? [])
  return scales.some((scale) => !sameScale(scale, scales[0]!))
}

/**
 * Whether the image's scale does not hold at a pixel, because it belongs to a spectrum, an M-mode or the like, where
 * one direction is time and the other may be speed. Where such a trace runs across tissue, the scale of the tissue
 * holds.
 */
export function liesOffScale(header: ImageHeader, pixel: Pixel): boolean {
  const regions = regionsAt(header, pixel)
  return regions.length > 0 && regions.every((region) => unitsOf(region).some((unit) => unit && unit !== CENTIMETRES))
}
