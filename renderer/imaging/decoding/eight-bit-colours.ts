/** Converts colours of any kind to red, green and blue of 8 bits each. */
import type { FrameLayout } from './frame-layout.ts'
import { lookUp, type Palette } from '../headers/lookup-table.ts'
import type { StoredValues } from './stored-values.ts'

type Pixels = Uint8Array<ArrayBuffer> | Uint8ClampedArray<ArrayBuffer>

function withEightBits(values: StoredValues, bitsStored: number): Pixels {
  if (bitsStored === 8 && values.BYTES_PER_ELEMENT === 1) return new Uint8Array(values.buffer, values.byteOffset, values.length)
  const scale = 255 / (2 ** bitsStored - 1)
  const pixels = new Uint8ClampedArray(values.length)
  for (let at = 0; at < values.length; at++) pixels[at] = values[at]! * scale
  return pixels
}

/** The retired YBR_PARTIAL_422 keeps brightness between 16 and 235, and colour between 16 and 240. */
const FULL = { black: 0, white: 1, red: 1.402, greenOfBlue: 0.344136, greenOfRed: 0.714136, blue: 1.772 }
const PARTIAL = { black: 16, white: 1.1644, red: 1.596, greenOfBlue: 0.3917, greenOfRed: 0.8129, blue: 2.0173 }

function rgbFromYbr(ybr: Pixels, { black, white, red, greenOfBlue, greenOfRed, blue }: typeof FULL): Pixels {
  const rgb = new Uint8ClampedArray(ybr.length)
  for (let at = 0; at < ybr.length; at += 3) {
    const y = (ybr[at]! - black) * white
    const cb = ybr[at + 1]! - 128
    const cr = ybr[at + 2]! - 128
    rgb[at] = y + red * cr
    rgb[at + 1] = y - greenOfBlue * cb - greenOfRed * cr
    rgb[at + 2] = y + blue * cb
  }
  return rgb
}

/** Expects the values of each pixel side by side. */
export function rgbOfColour(values: StoredValues, { bitsStored, photometric }: FrameLayout, isRgb: boolean): Uint8Array<ArrayBuffer> {
  const pixels = withEightBits(values, bitsStored)
  const isFull = photometric === 'YBR_FULL' || photometric === 'YBR_FULL_422'
  const isPartial = photometric === 'YBR_PARTIAL_422'
  const rgb = isRgb || !(isFull || isPartial) ? pixels : rgbFromYbr(pixels, isFull ? FULL : PARTIAL)
  return new Uint8Array(rgb.buffer, rgb.byteOffset, rgb.length)
}

export function rgbOfPalette(indices: StoredValues, palette: Palette): Uint8Array<ArrayBuffer> {
  // Some writers state 16 bits for palette entries of 8.
  const isWide = palette.some(({ entries, bits }) => bits > 8 && entries.some((entry) => entry > 0xff))
  const rgb = new Uint8Array(indices.length * 3)
  for (let at = 0; at < indices.length; at++) {
    for (let part = 0; part < 3; part++) {
      const entry = lookUp(palette[part]!, indices[at]!)
      rgb[at * 3 + part] = isWide ? entry >> 8 : entry
    }
  }
  return rgb
}
