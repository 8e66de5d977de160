/** Finds white areas in a picture, for tests that compare where things are shown. */
import type { Locator } from 'playwright-core'

export type Spot = { readonly x: number; readonly y: number; readonly width: number; readonly height: number }

/**
 * The white areas from left to right, in pixels of the page from the canvas's upper left corner. An empty list while the canvas
 * has a new size and its picture is not drawn yet.
 */
export const whiteSpots = (canvas: Locator): Promise<readonly Spot[]> =>
  canvas.evaluate((element) => {
    const picture = element as HTMLCanvasElement
    if (picture.width !== picture.clientWidth) return []
    const { data, width } = picture.getContext('2d')!.getImageData(0, 0, picture.width, picture.height)
    const left = new Set(Array.from({ length: data.length / 4 }, (_, at) => at).filter((at) => data[at * 4]! > 240 && data[at * 4 + 2]! > 240))
    const found: Spot[] = []
    for (const start of left) {
      const spot = [start]
      left.delete(start)
      for (const at of spot) {
        for (const next of [at - 1, at + 1, at - width, at + width]) if (left.delete(next)) spot.push(next)
      }
      const [columns, rows] = [spot.map((at) => at % width), spot.map((at) => Math.floor(at / width))]
      const [x0, x1, y0, y1] = [Math.min(...columns), Math.max(...columns), Math.min(...rows), Math.max(...rows)]
      if (spot.length > 20) found.push({ x: (x0 + x1) / 2, y: (y0 + y1) / 2, width: x1 - x0 + 1, height: y1 - y0 + 1 })
    }
    return found.toSorted((a, b) => a.x - b.x || a.y - b.y)
  })
