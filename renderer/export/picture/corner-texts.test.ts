import { expect, test } from 'vitest'
import { drawCornerTexts } from './corner-texts.ts'

test('the texts in the right corner below stand above the scale bar', () => {
  const feet: number[] = []
  const context = {
    canvas: { width: 480, height: 400 },
    textAlign: 'left',
    save() {},
    restore() {},
    measureText: () => ({ width: 50 }),
    strokeText() {},
    fillText(_text: string, _x: number, top: number) {
      if (this.textAlign === 'right' && top > 200) feet.push(top + 10)
    },
  }
  const about = { sliceIndex: 1, sliceTotal: 2, columns: 512, rows: 512, pixelSpacing: [0.5, 0.5] } as const
  drawCornerTexts(context as unknown as CanvasRenderingContext2D, { about, anonymize: true, scaleRoom: 26 })
  expect(feet).toHaveLength(2)
  expect(Math.max(...feet)).toBeLessThanOrEqual(400 - 26)
})
