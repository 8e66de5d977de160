/** Finds the way between two points that follows an edge in the image. The way is cheap where the image changes much. */
import type { Point2, Polygon } from '#shared/lesions/volume-records.ts'

export type GreyImage = {
  readonly columns: number
  readonly rows: number
  /** Row after row. */
  readonly values: ArrayLike<number>
  /** The values shown black and white. Edges beyond them cannot be seen on screen and do not attract the line. */
  readonly range: readonly [lower: number, upper: number]
}

export type EdgeFinder = {
  /** The start of the way: the strongest edge near the point that was asked for. */
  readonly from: Point2
  /** The way to a point without its start. It is a straight line if the point is out of reach. */
  pathTo(point: Point2): Polygon
}

/** The way can go this many pixels to each side of the start. */
const REACH = 128
/** A click may miss the edge by this many pixels. */
const SNAP = 2
/** The costs of a step where there is no edge, and along the strongest one. */
const [DEAREST, CHEAPEST] = [100, 4]

/** The way leads along the corners of pixels, since edges lie between pixels. */
type Corners = { readonly left: number; readonly top: number; readonly width: number; readonly height: number; readonly costs: Uint8Array }

export function findEdges(image: GreyImage, point: Point2): EdgeFinder {
  const corners = cornersAround(image, point)
  const { left, top, width, height, costs } = corners
  const start = cheapestNear(corners, point)
  const pointOf = (corner: number): Point2 => [left + (corner % width), top + Math.floor(corner / width)]

  // Dijkstra's search. It stops at the point that was asked for and goes on from there when another one is wanted.
  const cheapest = new Float64Array(width * height).fill(Infinity)
  const before = new Int32Array(width * height).fill(-1)
  const isDone = new Uint8Array(width * height)
  const waiting: number[][] = [[start]]
  cheapest[start] = 0
  let cost = 0
  const searchFor = (target: number) => {
    for (; isDone[target] === 0 && cost < waiting.length; cost++) {
      for (let corner = waiting[cost]?.pop(); corner !== undefined; corner = waiting[cost]!.pop()) {
        if (isDone[corner] === 1) continue
        isDone[corner] = 1
        const [column, row] = [corner % width, Math.floor(corner / width)]
        for (let down = row > 0 ? -1 : 0; down <= (row < height - 1 ? 1 : 0); down++) {
          for (let across = column > 0 ? -1 : 0; across <= (column < width - 1 ? 1 : 0); across++) {
            const next = corner + down * width + across
            if (isDone[next] === 1) continue
            const whole = cost + Math.round(costs[next]! * (down !== 0 && across !== 0 ? Math.SQRT2 : 1))
            if (whole >= cheapest[next]!) continue
            cheapest[next] = whole
            before[next] = corner
            ;(waiting[whole] ??= []).push(next)
          }
        }
      }
    }
  }
  return {
    from: pointOf(start),
    pathTo(to) {
      const isInReach = to[0] >= left && to[1] >= top && to[0] < left + width && to[1] < top + height
      if (!isInReach) return [to]
      const target = cheapestNear(corners, to)
      searchFor(target)
      const way: Point2[] = []
      for (let corner = target; corner !== -1; corner = before[corner]!) way.push(pointOf(corner))
      return softened(way.toReversed()).slice(1)
    },
  }
}

function cornersAround({ columns, rows, values, range: [lower, upper] }: GreyImage, [x, y]: Point2): Corners {
  const left = Math.max(0, Math.round(x) - REACH)
  const top = Math.max(0, Math.round(y) - REACH)
  const width = Math.max(1, Math.min(columns, Math.round(x) + REACH) - left + 1)
  const height = Math.max(1, Math.min(rows, Math.round(y) + REACH) - top + 1)
  // A border of one pixel, so that each corner lies between four pixels.
  const across = width + 1
  const greys = new Float32Array(across * (height + 1))
  for (let row = 0; row <= height; row++) {
    const line = Math.min(rows - 1, Math.max(0, top + row - 1)) * columns
    for (let column = 0; column <= width; column++) {
      const value = values[line + Math.min(columns - 1, Math.max(0, left + column - 1))]!
      greys[row * across + column] = Math.min(1, Math.max(0, (value - lower) / (upper - lower || 1)))
    }
  }
  const soft = blurred(greys, across, height + 1)
  const slopes = new Float32Array(width * height)
  let steepest = 0
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      const at = row * across + column
      const falling = soft[at + across + 1]! - soft[at]!
      const rising = soft[at + 1]! - soft[at + across]!
      const slope = Math.sqrt(falling * falling + rising * rising)
      slopes[row * width + column] = slope
      if (slope > steepest) steepest = slope
    }
  }
  // The square root makes a faint edge count even if a strong one, such as that of a bone, lies near.
  const costs = new Uint8Array(slopes.length)
  for (let at = 0; at < costs.length; at++) costs[at] = DEAREST - (DEAREST - CHEAPEST) * Math.sqrt(slopes[at]! / (steepest || 1))
  return { left, top, width, height, costs }
}

/** Without blurring, noise would be full of edges. */
function blurred(greys: Float32Array, width: number, height: number): Float32Array {
  const across = greys.slice()
  for (let row = 0; row < height; row++) {
    for (let at = row * width + 1, end = at + width - 2; at < end; at++) across[at] = (greys[at - 1]! + 2 * greys[at]! + greys[at + 1]!) / 4
  }
  const soft = across.slice()
  for (let at = width, end = across.length - width; at < end; at++) soft[at] = (across[at - width]! + 2 * across[at]! + across[at + width]!) / 4
  return soft
}

function cheapestNear({ left, top, width, height, costs }: Corners, [x, y]: Point2): number {
  const column = Math.min(width - 1, Math.max(0, Math.round(x) - left))
  const row = Math.min(height - 1, Math.max(0, Math.round(y) - top))
  let best = row * width + column
  for (let near = Math.max(0, row - SNAP); near <= Math.min(height - 1, row + SNAP); near++) {
    for (let at = near * width + Math.max(0, column - SNAP); at <= near * width + Math.min(width - 1, column + SNAP); at++) {
      if (costs[at]! < costs[best]!) best = at
    }
  }
  return best
}

/** Smooths the steps of the way and leaves its two ends where they are. */
const softened = (way: Polygon): Polygon =>
  way.map((point, at) => {
    const [before, after] = [way[at - 1], way[at + 1]]
    return before && after ? [(before[0] + 2 * point[0] + after[0]) / 4, (before[1] + 2 * point[1] + after[1]) / 4] : point
  })
