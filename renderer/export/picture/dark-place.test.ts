import { expect, test } from 'vitest'
import { placeOnDark } from './dark-place.ts'

const SIZE = { width: 30, height: 20 }

/** A grey ground of 80 by 100 pixels. In each of the boxes, every third pixel is lit, as in letters. */
function picture(...boxes: readonly (readonly [left: number, top: number, right: number, bottom: number])[]): ImageData {
  const data = new Uint8ClampedArray(4 * 80 * 100).fill(45)
  for (const [left, top, right, bottom] of boxes) {
    for (let y = top; y < bottom; y++) for (let x = left; x < right; x += 3) data[4 * (y * 80 + x) + 1] = 200
  }
  return { data, width: 80, height: 100 } as ImageData
}

test.each([
  ['in the corner of an empty one', picture(), [0, 50, 0]],
  ['below what the machine wrote there', picture([0, 0, 80, 12]), [0, 50, 12]],
  ['beside a bar of greys', picture([0, 0, 80, 12], [72, 12, 78, 90]), [0, 42, 12]],
  ['with fewer lines where there is less room', picture([0, 0, 80, 12], [0, 25, 80, 100]), [1, 50, 12]],
  ['nowhere in a full one', picture([0, 0, 80, 100]), undefined],
])('texts stand on the dark ground of a picture: %s', (name, image, place) => {
  const found = placeOnDark(image, [SIZE, { ...SIZE, height: 10 }], name)
  expect(found && [found.size, found.box.x, found.box.y]).toEqual(place)
})

test('in a film they stay at their place until there is more than the changing edge of the tissue', () => {
  const film = [picture([0, 0, 80, 12]), picture([0, 0, 51, 100]), picture([0, 0, 80, 40])]
  expect(film.map((image) => placeOnDark(image, [SIZE], 'film')?.box.y)).toEqual([12, 12, 40])
})
