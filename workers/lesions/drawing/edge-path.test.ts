/*
 * Checks the search for edges on small made-up images. Ways between clicks around a disc must
 * enclose its area, and without an edge or within no reach the way must still arrive.
 */
import { expect, test } from 'vitest'
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { areaOf } from '../region.ts'
import { withPolygon } from './draw.ts'
import { findEdges } from './edge-path.ts'

const SIZE = 256
/** A bright disc around (120, 130) in noise. */
const disc = (radius: number, noise: number) => ({
  columns: SIZE, rows: SIZE, range: [-100, 200] as const,
  values: Float32Array.from({ length: SIZE * SIZE }, (_, at) =>
    (Math.hypot((at % SIZE) + 0.5 - 120, Math.floor(at / SIZE) + 0.5 - 130) < radius ? 80 : 0) + noise * Math.sin(at * 12.9898)),
})

test.each([[12, 0], [40, 15]])('four clicks beside the edge of a disc of %d pixels enclose it', (radius, noise) => {
  const image = disc(radius, noise)
  const clicks = [0, 1, 2, 3, 0].map((quarter): Point2 =>
    [120 + (radius + 1.5) * Math.cos((quarter * Math.PI) / 2), 130 + (radius + 1.5) * Math.sin((quarter * Math.PI) / 2)])
  // Each way leaves out its start, which the way before it ended on, so the joined outline has no
  // corner twice. The fifth click repeats the first and closes it.
  const outline = clicks.slice(1).flatMap((to, at) => findEdges(image, clicks[at]!).pathTo(to))
  const area = areaOf(withPolygon(undefined, outline, 'add', image)!)
  expect(Math.abs(Math.sqrt(area / Math.PI) - radius)).toBeLessThan(0.3)
})

test('out of reach, and where there is no edge at all, the way goes straight on', () => {
  const flat = { columns: 600, rows: 4, range: [0, 1] as const, values: new Float32Array(2400) }
  const finder = findEdges(flat, [10, 2])
  expect(finder.pathTo([590, 2])).toEqual([[590, 2]])
  // All steps cost the same here, so no click snaps elsewhere. The precision of -1 allows 5
  // pixels.
  expect(finder.pathTo([20, 2]).at(-1)![0]).toBeCloseTo(20, -1)
})
