/** Finds a place for texts beside what an ultrasound machine has written on its image. */
import type { Box } from '#shared/geometry/box.ts'
import type { Size } from '#shared/geometry/view-place.ts'

/** All that is darker is ground, which some machines make grey. */
const LIT = 64

/** How many pixels of a row are lit, or that it is more than `most`. */
function litIn({ data, width }: ImageData, x: number, y: number, wide: number, most: number): number {
  const end = 4 * (y * width + x + wide)
  let count = 0
  for (let at = end - 4 * wide; at < end && count <= most; at += 4) if (Math.max(data[at]!, data[at + 1]!, data[at + 2]!) >= LIT) count += 1
  return count
}

/** The highest place where the picture has nothing but dark ground, and of these the one furthest to the right. There may be none. */
function darkPlace(image: ImageData, { width, height }: Size): Box | undefined {
  const topAt = (x: number) => {
    let rows = 0
    for (let y = 0; y < image.height; y++) {
      rows = litIn(image, x, y, width, 0) === 0 ? rows + 1 : 0
      if (rows === height) return y + 1 - height
    }
    return Infinity
  }
  let best: Box | undefined
  for (let x = image.width - width; x >= 0; x -= 8) {
    const y = topAt(x)
    if (y < (best?.y ?? Infinity)) best = { x, y, width, height }
  }
  return best
}

/** Whether a place found before is as good as dark, too. The edge of the tissue is never quite the same in the next image of a film. */
function isStillDark(image: ImageData, { x, y, width, height }: Box): boolean {
  const most = 0.02 * width * height
  let lit = 0
  for (let row = y; row < y + height && lit <= most; row++) lit += litIn(image, x, row, width, most)
  return lit <= most
}

type Place = { readonly of: string; readonly size: number; readonly box: Box }

let last: Place | undefined

/**
 * Answers the first of the sizes for which there is a place, and that place. What is called the same by `of` stays where it was last, so
 * that it does not jump about in a film.
 */
export function placeOnDark(image: ImageData, sizes: readonly Size[], of: string): Place | undefined {
  if (last?.of === of && isStillDark(image, last.box)) return last
  last = undefined
  for (const [size, wanted] of sizes.entries()) {
    const box = darkPlace(image, wanted)
    if (box) return (last = { of, size, box })
  }
  return undefined
}
