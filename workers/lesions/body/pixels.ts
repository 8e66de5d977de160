import { spansOfPolygon } from '../drawing/hand-shapes.ts'
import { spansOf } from '../drawing/spans.ts'
import type { Cells, Region } from '../region.ts'
import { boxAround } from './sample.ts'

/**
 * The whole pixels of the image of which diameters and values are taken. A drawn line holds those whose middle lies within it. Whoever
 * paints means every pixel that he touches.
 */
export function pixelsOf(region: Region): Cells {
  const { x, y, width, height } = boxAround([region])
  const inside = new Uint8Array(width * height)
  const shapes = region.lines?.map((line) => spansOfPolygon(line, { rows: y + height, columns: x + width }, 1)) ?? [spansOf(region)]
  for (const { resolution, top, rows } of shapes) {
    for (const [at, spans] of rows.entries()) {
      const row = Math.floor((top + at) / resolution) - y
      if (row < 0) continue
      for (let span = 0; span < spans.length; span += 2) {
        const [from, to] = [Math.floor(spans[span]! / resolution) - x, Math.ceil(spans[span + 1]! / resolution) - x]
        inside.fill(1, row * width + Math.max(0, from), row * width + Math.max(0, to))
      }
    }
  }
  return { x, y, width, height, resolution: 1, inside }
}
