/** Makes grey pixels of the samples of an image, at the size at which they are drawn. */
import type { Size } from '#shared/geometry/view-place.ts'
import type { CprImage } from './cpr-image.ts'
import type { CprPlacement } from './layout.ts'
import type { CprVolume } from './sample-volume.ts'
import type { Mirroring } from './sides.ts'

/** The window of grey values, in the unit of the volume's own values. */
export type CprWindowLevel = { readonly center: number; readonly width: number }

/** Where the lowest value means white (MONOCHROME1), the width is negative, which makes the greys run from white to black. */
export const greysFor = ({ isInverted }: Pick<CprVolume, 'isInverted'>, { center, width }: CprWindowLevel): CprWindowLevel =>
  ({ center, width: isInverted ? -width : width })

/** For each pixel along one axis the two samples that it lies between, and how much the second one counts. */
type Between = { readonly before: Int32Array; readonly after: Int32Array; readonly share: Float32Array }

type Axis = { readonly from: number; readonly length: number; readonly at: number; readonly start: number; readonly scale: number; readonly count: number }

function samplesAlong({ from, length, at, start, scale, count }: Axis, isMirrored: boolean): Between {
  const between = { before: new Int32Array(length), after: new Int32Array(length), share: new Float32Array(length) }
  for (let pixel = 0; pixel < length; pixel++) {
    const position = Math.min(count - 1, Math.max(0, (from + pixel + 0.5 - at) / scale + start - 0.5))
    const sample = isMirrored ? count - 1 - position : position
    const before = Math.floor(sample)
    between.before[pixel] = before
    between.after[pixel] = Math.min(count - 1, before + 1)
    between.share[pixel] = sample - before
  }
  return between
}

/** Writes the values of one row of samples at each pixel across. */
function stretchRow({ data, width }: CprImage, row: number, { before, after, share }: Between, black: number, into: Float64Array): void {
  const start = row * width
  for (let pixel = 0; pixel < into.length; pixel++) {
    let left = data[start + before[pixel]!]!
    let right = data[start + after[pixel]!]!
    // Samples outside the volume are no numbers.
    if (Number.isNaN(left)) left = black
    if (Number.isNaN(right)) right = black
    into[pixel] = left + (right - left) * share[pixel]!
  }
}

type Raster = Size & {
  readonly left: number
  readonly top: number
  /** Red, green, blue and opacity of each pixel. */
  readonly pixels: Uint8ClampedArray<ArrayBuffer>
}

/** Fills the rectangle of the layout, widened to whole pixels of the page. */
export function rasterizeCprRegion(image: CprImage, { center, width }: CprWindowLevel, layout: CprPlacement, canvas: Size, mirroring: Mirroring): Raster {
  const [left, top] = [Math.max(0, Math.floor(layout.x)), Math.max(0, Math.floor(layout.y))]
  const columns = Math.max(1, Math.min(Math.ceil(canvas.width), Math.ceil(layout.x + layout.drawW)) - left)
  const rows = Math.max(1, Math.min(Math.ceil(canvas.height), Math.ceil(layout.y + layout.drawH)) - top)
  const across = samplesAlong({ from: left, length: columns, at: layout.x, start: layout.startCol, scale: layout.scale, count: image.width }, mirroring.sideways)
  const down = samplesAlong({ from: top, length: rows, at: layout.y, start: layout.startRow, scale: layout.scaleY, count: image.height }, mirroring.upright)
  const black = center - width / 2
  const pixels = new Uint32Array(columns * rows)
  // Neighbouring rows of pixels mostly lie between the same two rows of samples, so these are kept.
  let [above, below] = [new Float64Array(columns), new Float64Array(columns)]
  let [upper, lower] = [-1, -1]
  for (let row = 0; row < rows; row++) {
    const [before, after, share] = [down.before[row]!, down.after[row]!, down.share[row]!]
    if (before === lower || after === upper) [above, below, upper, lower] = [below, above, lower, upper]
    if (before !== upper) stretchRow(image, before, across, black, above)
    if (after !== lower) stretchRow(image, after, across, black, below)
    ;[upper, lower] = [before, after]
    const start = row * columns
    for (let column = 0; column < columns; column++) {
      const value = above[column]!
      const exact = ((value + (below[column]! - value) * share - black) / width) * 255
      const grey = exact <= 0 ? 0 : exact >= 255 ? 255 : Math.round(exact)
      pixels[start + column] = 0xff000000 | (grey * 0x010101)
    }
  }
  return { left, top, width: columns, height: rows, pixels: new Uint8ClampedArray(pixels.buffer) }
}
