import { expect, test } from 'vitest'
import type { OverlayContext } from '../../viewer/index.ts'
import { placeCornerTexts } from './corner-texts.ts'
import { placeSideLetters } from './side-letters.ts'

const TURNED = { top: 'R', bottom: 'L', left: 'P', right: 'A' }

/** Draws the texts and the letters of the sides where every letter is 6 pixels wide, and answers where each text lies. */
function draw(width: number, height: number, about: Partial<OverlayContext>, anonymize: boolean) {
  const drawn: { readonly text: string; readonly left: number; readonly right: number; readonly top: number }[] = []
  const context = {
    canvas: { width, height },
    textAlign: 'left',
    save() {},
    restore() {},
    measureText: (text: string) => ({ width: text.length * 6 }),
    strokeText() {},
    fillText(text: string, x: number, top: number) {
      const length = text.length * 6
      const left = this.textAlign === 'right' ? x - length : x
      drawn.push({ text, left, right: left + length, top })
    },
  }
  const whole = { sliceIndex: 1, sliceTotal: 2, columns: 512, rows: 512, pixelSpacing: [0.5, 0.5], wl: 40, ww: 400, ...about } as const
  const texts = placeCornerTexts(context as unknown as CanvasRenderingContext2D, { about: whole, anonymize, scaleRoom: { width: width * 0.35 + 54, height: 26 } })
  texts.draw()
  const corners = drawn.splice(0)
  placeSideLetters(context as unknown as CanvasRenderingContext2D, TURNED, { texts: texts.boxes, scaleRoom: 26 }).draw()
  return { corners, sides: drawn }
}

test.each<[number, Partial<OverlayContext>, number]>([
  [480, {}, 2],
  // A rebuilt plane has no text in the right corner, but its scale reaches as far to the left.
  [194, { columns: undefined, rows: undefined, pixelSpacing: undefined }, 1],
])('in a picture of %d pixels, no text at its foot stands on the scale bar', (width, about, count) => {
  const atFoot = draw(width, 400, about, true).corners.filter(({ top }) => top > 200)
  const above = atFoot.filter(({ right }) => right > width * 0.65 - 54).map(({ top }) => top + 10)
  expect(above).toHaveLength(count)
  expect(Math.max(...above)).toBeLessThanOrEqual(400 - 26)
})

const ABOUT = { patientName: 'Montgomery^Wilhelmina', patientId: '12345678', studyDescription: 'Thorax and abdomen', seriesDescription: 'A long name '.repeat(9), seriesNumber: 3 }

test.each([[64, 64], [128, 128], [180, 256], [289, 256], [800, 600]])('a picture of %d by %d pixels tells left from right, and who the patient is', (width, height) => {
  for (const anonymize of [false, true]) {
    const { corners, sides } = draw(width, height, ABOUT, anonymize)
    expect(sides.some(({ text }) => text === 'L' || text === 'R')).toBe(true)
    const texts = corners.map(({ text }) => text)
    if (!anonymize) expect(texts).toEqual(expect.arrayContaining(['Montgomery Wilhelmina', '12345678', ABOUT.studyDescription, ABOUT.seriesDescription.trim()]))
  }
})

test.each([160, 176, 192, 256])('an image of %d pixels bears the letters of all its sides', (side) => {
  const { sides } = draw(side, side, {}, true)
  expect(sides.map(({ text }) => text).toSorted()).toEqual(['A', 'L', 'P', 'R'])
})

test.each([[260, 256], [800, 600]])('no two texts meet in a picture of %d by %d pixels', (width, height) => {
  for (const anonymize of [false, true]) {
    const { corners } = draw(width, height, ABOUT, anonymize)
    for (const one of corners) {
      const met = corners.filter((other) => other !== one && Math.abs(other.top - one.top) < 10 && other.left < one.right && one.left < other.right)
      expect(met.map(({ text }) => text), one.text).toEqual([])
    }
  }
})

test('each letter stands at its own side of the picture', () => {
  const edgeAt = (x: number, y: number) => {
    if (x === 400) return y < 300 ? 'top' : 'bottom'
    return x < 400 ? 'left' : 'right'
  }
  expect(Object.fromEntries(draw(800, 600, {}, true).sides.map(({ text, left, top }) => [edgeAt(left, top), text]))).toEqual(TURNED)
})

test('the letter for the feet keeps away from a figure, beside which it would be read as 1', () => {
  const canvas = { width: 300, height: 300 }
  const drawn: number[] = []
  const context = { canvas, save() {}, restore() {}, measureText: () => ({ width: 4 }), strokeText() {}, fillText: (_: string, __: number, y: number) => void drawn.push(y) }
  // It ends 1 px before the letter in the middle would begin.
  const figure = { left: 100, right: 147, top: 280, bottom: 290 }
  placeSideLetters(context as unknown as CanvasRenderingContext2D, { top: 'S', bottom: 'I', left: 'R', right: 'L' }, { texts: [figure], scaleRoom: 0 }).draw()
  expect(drawn[1]).toBeLessThan(280 - 6)
})

test('a picture without sides says that it is mirrored, even where other texts leave no room', () => {
  const canvas = { width: 300, height: 300 }
  const drawn: string[] = []
  const context = { canvas, save() {}, restore() {}, measureText: () => ({ width: 40 }), strokeText() {}, fillText: (text: string) => void drawn.push(text) }
  placeSideLetters(context as unknown as CanvasRenderingContext2D, { top: 'Mirrored' }, { texts: [{ left: 0, right: 300, top: 0, bottom: 300 }], scaleRoom: 0 }).draw()
  expect(drawn).toEqual(['Mirrored'])
})
