/**
 * The one conversion between a window (centre and width) and the range of values that it spans, and the window
 * that a file itself asks for. The toolkit's own reading turns 40/80 into 0 to 79 and makes one up where none is.
 */
import { cache, type Types } from '@cornerstonejs/core'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { greyCurveOf } from './grey-curve.ts'
import { numbersOf, signedWord, textOf, type ImageHeader } from './header-values.ts'
import { headerOfImage } from './image-header.ts'
import type { ImageId } from './image-id.ts'

export type VoiRange = { readonly lower: number; readonly upper: number }

/** Colours are shown as they are, and so are greys for a screen. */
const SCREEN_RANGE: VoiRange = { lower: 0, upper: 255 }

const NARROW = 10

/** In whole numbers, except for a narrow window, such as that of a dose or an uptake: rounded it would be another one. */
export function windowFromRange({ lower, upper }: VoiRange): VoiWindow {
  const width = upper - lower
  const decimals = width > 0 && width < NARROW ? Math.min(9, 2 - Math.floor(Math.log10(width))) : 0
  const rounded = (value: number) => (decimals ? Number(value.toFixed(decimals)) : Math.round(value))
  return { wl: rounded((upper + lower) / 2), ww: rounded(width) }
}

export function rangeFromWindow({ wl, ww }: VoiWindow): VoiRange {
  return { lower: wl - ww / 2, upper: wl + ww / 2 }
}

export function sameRange(a: VoiRange | undefined, b: VoiRange | undefined): boolean {
  return a !== undefined && b !== undefined && a.lower === b.lower && a.upper === b.upper
}

/** The range of the first window that the file stores for this image, or of its table of greys. Both are for greys alone; colours have the same one always. */
export function ownWindowRange(imageId: ImageId, image = cache.getImage(imageId)): VoiRange | undefined {
  if (image?.color) return SCREEN_RANGE
  const header = headerOfImage(imageId)
  const [wl] = numbersOf(header?.WindowCenter)
  const [ww = 0] = numbersOf(header?.WindowWidth)
  if (wl !== undefined && ww > 0) return rangeFromWindow({ wl, ww })
  const curve = greyCurveOf(header)
  return typeof curve === 'string' ? undefined : { lower: curve.first, upper: curve.first + curve.entries.length - 1 }
}

/** Enough to know the values of an image by. */
const SAMPLES = 20_000

/** A range that shows most of the values. Uptake images are mostly empty and begin at nothing. */
export function rangeOfValues(values: ArrayLike<number>, isUptake: boolean, isPadding?: (value: number) => boolean): VoiRange {
  const step = Math.max(1, Math.floor(values.length / SAMPLES))
  const sampled = Float32Array.from({ length: Math.floor(values.length / step) }, (_, at) => values[at * step]!)
  const counted = sampled.filter((value) => Number.isFinite(value) && !isPadding?.(value) && (!isUptake || value > 0)).toSorted()
  const at = (share: number) => counted[Math.round(share * (counted.length - 1))] ?? 0
  const between = (from: number, to: number): VoiRange => ({ lower: isUptake ? 0 : at(from), upper: at(to) })
  const whole = between(0, 1)
  // Few may stand out from many that are alike, such as the letters on a page.
  return [between(0.01, 0.99), whole].find(({ lower, upper }) => upper > lower) ?? { lower: whole.lower, upper: whole.lower + 1 }
}

/** What fills an image up to its corners, mostly far below everything in it. */
function paddingOf(header: ImageHeader, { slope, intercept }: Types.IImage): (value: number) => boolean {
  const [first = NaN] = numbersOf(header.PixelPaddingValue)
  const [last = first] = numbersOf(header.PixelPaddingRangeLimit)
  const mayBeNegative = numbersOf(header.PixelRepresentation)[0] === 1
  const [from, to] = [first, last].map((stored) => signedWord(stored, mayBeNegative)).toSorted((a, b) => a - b) as [number, number]
  return (value) => {
    const stored = Math.round((value - intercept) / slope)
    return stored >= from && stored <= to
  }
}

/** Eight bits that come without a window are greys for a screen. Where all are dark, they are something else. */
function isMadeForScreen(header: ImageHeader, { slope, intercept, minPixelValue, maxPixelValue }: Types.IImage): boolean {
  return numbersOf(header.BitsStored)[0] === 8 && slope === 1 && intercept === 0 && minPixelValue >= 0 && maxPixelValue > 127
}

const UPTAKE_MODALITIES = ['PT', 'NM']

/** Whether a window has to be found for a decoded image by looking at values. */
export function lacksWindow(imageId: ImageId): boolean {
  return cache.getImage(imageId)?.color === false && ownWindowRange(imageId) === undefined
}

/** A table of greys was made for its image alone. */
export const hasGreyTable = (imageId: ImageId): boolean => typeof greyCurveOf(headerOfImage(imageId)) === 'object'

/** Of a decoded image. */
export const isColour = (imageId: ImageId): boolean => cache.getImage(imageId)?.color === true

/** An image of one value, such as the empty first slice of a head, says nothing of the window for the others, nor does one in colour. */
export function tellsWindow(imageId: ImageId): boolean {
  const image = cache.getImage(imageId)
  return image?.color === false && (image.maxPixelValue > image.minPixelValue || ownWindowRange(imageId) !== undefined)
}

/** The range to show a decoded image with at first: its own, else one that fits its values. */
export function initialRange(imageId: ImageId, image = cache.getImage(imageId)): VoiRange | undefined {
  if (!image) return undefined
  const own = ownWindowRange(imageId, image)
  if (own) return own
  const header = headerOfImage(imageId) ?? {}
  const isUptake = UPTAKE_MODALITIES.includes(textOf(header.Modality))
  if (!isUptake && isMadeForScreen(header, image)) return SCREEN_RANGE
  return rangeOfValues(image.getPixelData(), isUptake, paddingOf(header, image))
}
