/**
 * Finds the window in which an image is first shown: the one that its file asks for, or else one that fits its values.
 * The toolkit would make one up where the file has none.
 */
import { cache, type Types } from '@cornerstonejs/core'
import { isMr, isUptake } from '#shared/images/modality.ts'
import { greyCurveOf } from './grey-curve.ts'
import { numbersOf, signedWord, textOf, type ImageHeader } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'
import { modalityMappingOf } from './modality-mapping.ts'
import { valueUnitOf } from './value-unit.ts'
import { rangeFromWindow, type VoiRange } from './voi.ts'

/** The range for colours, which are shown as they are, and for greys that were made for a screen. */
const SCREEN_RANGE: VoiRange = { lower: 0, upper: 255 }

/** How many times wider than all that the pixels can hold a window must be before its numbers are taken for stored ones. */
const TOO_WIDE = 8

/**
 * The window of a file. Some makers of MR maps write it for the stored values instead of those that they stand for, and the whole map
 * would be black.
 */
function rangeOfStoredWindow(header: ImageHeader, wl: number, ww: number): VoiRange {
  const { slope, intercept } = modalityMappingOf(header)
  const [bits = Infinity] = numbersOf(header.BitsStored)
  const isForStoredValues = isMr(textOf(header.Modality)) && ww > TOO_WIDE * Math.abs(slope) * 2 ** bits
  return rangeFromWindow(isForStoredValues ? { wl: wl * slope + intercept, ww: ww * Math.abs(slope) } : { wl, ww })
}

/**
 * The range of the first window that the file stores for this image, or else of its table of greys. Colours always have
 * the range of a screen, since both are meant for greys.
 */
export function ownWindowRange(imageId: ImageId, image = cache.getImage(imageId)): VoiRange | undefined {
  if (image?.color) return SCREEN_RANGE
  const header = headerOfImage(imageId)
  const [wl] = numbersOf(header?.WindowCenter)
  const [ww = 0] = numbersOf(header?.WindowWidth)
  if (header && wl !== undefined && ww > 0) return rangeOfStoredWindow(header, wl, ww)
  const curve = greyCurveOf(header)
  return typeof curve === 'string' ? undefined : { lower: curve.first, upper: curve.first + curve.entries.length - 1 }
}

/** The range is found from about this many pixels, spread over the image. More would hardly change it. */
const SAMPLES = 20_000

/** Any picture of a body has many more values than this. */
const MOST_LABELS = 64

/**
 * Whether the values are the numbers of parts that somebody has told apart, on a background that does not count. The first
 * part must be brighter than that.
 */
function areLabels(sorted: Float32Array, sampled: number): boolean {
  const [first = 0] = sorted
  const isAlone = first === sorted.at(-1)
  return first > 0 && (isAlone || (sorted.length < sampled && new Set(sorted).size <= MOST_LABELS))
}

/**
 * A range that shows most of the values. In images of uptake most values are 0, so their range begins at 0, and the
 * other values decide where it ends.
 */
export function rangeOfValues(values: ArrayLike<number>, isUptake: boolean, isOutside?: (value: number) => boolean): VoiRange {
  const step = Math.max(1, Math.floor(values.length / SAMPLES))
  const sampled = Float32Array.from({ length: Math.floor(values.length / step) }, (_, at) => values[at * step]!)
  const counted = sampled.filter((value) => Number.isFinite(value) && !isOutside?.(value) && (!isUptake || value > 0)).toSorted()
  const at = (share: number) => counted[Math.round(share * (counted.length - 1))] ?? 0
  const beginsAtZero = isUptake || areLabels(counted, sampled.length)
  const between = (from: number, to: number): VoiRange => ({ lower: beginsAtZero ? 0 : at(from), upper: at(to) })
  const whole = between(0, 1)
  // Where nearly all values are equal, as on a page of text, the few others decide.
  return [between(0.01, 0.99), whole].find(({ lower, upper }) => upper > lower) ?? { lower: whole.lower, upper: whole.lower + 1 }
}

/** What a CT writes outside the circle that it has scanned is often not quite the value that the file declares for it. */
const LEAST_HU = -1024

/** Recognises the value that fills an image up to its corners and is mostly far below everything in it. */
function paddingOf(header: ImageHeader, { slope, intercept, minPixelValue }: Types.IImage): (value: number) => boolean {
  const [first = NaN] = numbersOf(header.PixelPaddingValue)
  const [last = first] = numbersOf(header.PixelPaddingRangeLimit)
  // The header may call values unsigned that are not.
  const mayBeNegative = numbersOf(header.PixelRepresentation)[0] === 1 || (minPixelValue - intercept) / slope < 0
  const [from, to] = [first, last].map((stored) => signedWord(stored, mayBeNegative)).toSorted((a, b) => a - b) as [number, number]
  return (value) => {
    const stored = Math.round((value - intercept) / slope)
    return stored >= from && stored <= to
  }
}

/** Whether greys were made for a screen. Values of 8 bits without a window are, unless all of them are dark. */
function isMadeForScreen(header: ImageHeader, { slope, intercept, minPixelValue, maxPixelValue }: Types.IImage): boolean {
  return numbersOf(header.BitsStored)[0] === 8 && slope === 1 && intercept === 0 && minPixelValue >= 0 && maxPixelValue > 127
}

/**
 * Whether the window of a decoded image suits this image alone: MR scanners write a different one into each image, and a
 * table of greys fits only the image that it was made for.
 */
export function bringsOwnWindow(imageId: ImageId): boolean {
  if (cache.getImage(imageId)?.color) return true
  const header = headerOfImage(imageId)
  const isForItAlone = isMr(textOf(header?.Modality)) || typeof greyCurveOf(header) === 'object'
  return isForItAlone && ownWindowRange(imageId) !== undefined
}

/**
 * Whether the window of this image suits the others of its series. An image of a single value, such as the empty first
 * slice of a head, tells nothing about them, nor does one in colour.
 */
export function tellsWindow(imageId: ImageId): boolean {
  const image = cache.getImage(imageId)
  return image?.color === false && (image.maxPixelValue > image.minPixelValue || ownWindowRange(imageId) !== undefined)
}

/** The range in which a decoded image is first shown: the one that its file asks for, or else one that fits its values. */
export function initialRange(imageId: ImageId, image = cache.getImage(imageId)): VoiRange | undefined {
  if (!image) return undefined
  const own = ownWindowRange(imageId, image)
  if (own) return own
  const header = headerOfImage(imageId) ?? {}
  const showsUptake = isUptake(textOf(header.Modality))
  if (!showsUptake && isMadeForScreen(header, image)) return SCREEN_RANGE
  const isPadding = paddingOf(header, image)
  const least = valueUnitOf(imageId) === 'HU' ? LEAST_HU : -Infinity
  return rangeOfValues(image.getPixelData(), showsUptake, (value) => value < least || isPadding(value))
}
