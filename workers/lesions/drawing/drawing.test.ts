/*
 * Checks how regions are drawn, cut into pieces, stored as outlines and read back. Drawn shapes
 * start as polygons or strokes, while grown ones are whole pixels written as text, so both kinds
 * of region pass through the same steps. Results are compared by area in pixels where lines or
 * coarser masks may shift the edge a little, and as equal objects where nothing may be lost.
 */
import { expect, test } from 'vitest'
import { MAX_STORED_OUTLINES } from '#shared/settings/limits.ts'
import { validateBrushMaskRle } from '#shared/lesions/brush-mask.ts'
import type { Point2, Polygon, StoredOutline } from '#shared/lesions/volume-records.ts'
import { union, withPolygon, withStroke } from './draw.ts'
import { piecesOf } from './pieces.ts'
import { areaOf, cellsOf, regionOf, type Region } from '../region.ts'
import { changed, regionOfSpans, spansOf } from './spans.ts'
import { quickOutlinesOf, regionsOf, storedPiecesOf } from './stored-outlines.ts'

const IMAGE = { rows: 512, columns: 512, pixelSpacing: [1, 1] } as const

/**
 * The 90 corners lie 4 degrees apart on the circle, so the polygon encloses slightly less than the
 * circle does.
 */
const circle = (x: number, y: number, radius: number): Polygon =>
  Array.from({ length: 90 }, (_, at): Point2 => [x + radius * Math.cos((at * Math.PI) / 45), y + radius * Math.sin((at * Math.PI) / 45)])
const square = (x: number, y: number, side: number): Polygon => [[x, y], [x + side, y], [x + side, y + side], [x, y + side]]
const drawn = (...polygons: Polygon[]) => polygons.reduce<Region | undefined>((region, each) => withPolygon(region, each, 'add', IMAGE), undefined)!

/** The area of the first region that the second one does not cover. */
function areaBeyond(region: Region, other: Region): number {
  // Both are cut into eighths of a pixel first, since spans can only be taken from each other at
  // the same resolution. If nothing is left there is no region, which counts as an area of 0.
  const rest = regionOfSpans(changed(spansOf(region, 8), spansOf(other, 8), 'take'))
  return rest ? areaOf(rest) : 0
}

/**
 * Half the sum of the cross products of neighbouring corners. At index 0, at(-1) is the last
 * corner, which closes the ring. The sign depends on the direction of the ring and is dropped, so
 * holes can be measured too.
 */
const enclosed = (ring: Polygon) =>
  Math.abs(ring.reduce((sum, [x, y], at) => sum + ring.at(at - 1)![0] * y - x * ring.at(at - 1)![1], 0)) / 2

/** A region of whole pixels, as growing a lesion gives it. */
function grown(rows: readonly string[]): Region {
  const inside = Uint8Array.from(rows.join(''), (cell) => Number(cell === '#'))
  return regionOf({ x: 20, y: 10, width: rows[0]!.length, height: rows.length, resolution: 1, inside })!
}

/**
 * A pixel belongs to the disc if its middle does. With radius 2, the corner pixels are 2.12 from
 * the centre and stay out, which leaves 12 of 16.
 */
const grownDisc = (radius: number) => grown(Array.from({ length: 2 * radius }, (_, y) =>
  Array.from({ length: 2 * radius }, (_, x) => (Math.hypot(x + 0.5 - radius, y + 0.5 - radius) <= radius ? '#' : '.')).join('')))

test.each([['..#', '##.'], ['##.', '..#'], ['###', '###'], ['#.#', '.#.', '#.#']])('rows of spans are the same region: %s', (...rows) => {
  const region = grown(rows)
  expect(regionOfSpans(spansOf(region))).toEqual(region)
  const finer = regionOfSpans(spansOf(region, 8))!
  expect(areaOf(finer)).toBe(areaOf(region))
  // A region counts its place in its own cells, so x 20 becomes 160 at eight cells per pixel.
  expect([finer.x, finer.y]).toEqual([region.x * 8, region.y * 8])
})

test('what is drawn joins, is parted and is taken away', () => {
  const two = drawn(square(10, 10, 10), square(30, 10, 10))
  expect(piecesOf(two)).toHaveLength(2)
  const joined = withPolygon(two, square(15, 12, 20), 'add', IMAGE)!
  expect(piecesOf(joined)).toHaveLength(1)
  // The new square covers 5 columns and 8 rows of each old one, and these 80 pixels must not count
  // twice: 520 are left.
  expect(areaOf(joined)).toBe(200 + 400 - 2 * 5 * 8)
  const parted = withPolygon(joined, [[24, 0], [26, 0], [26, 50], [24, 50]], 'take', IMAGE)!
  expect(piecesOf(parted)).toHaveLength(2)
  expect(withPolygon(parted, square(0, 0, 100), 'take', IMAGE)).toBeUndefined()
  // It has to be the same object, not just an equal one, because callers tell by it that nothing
  // changed.
  expect(withPolygon(parted, square(200, 200, 10), 'take', IMAGE)).toBe(parted)
})

test('a loop that is closed late has no hole where it overlaps itself, and the edge of the image cuts', () => {
  // The last 12 corners run over the start again, a little further out. A strip there is enclosed
  // twice, and a fill that switches at each crossing would leave it empty.
  const late: Polygon = [...circle(50, 50, 10), ...circle(50, 50, 10.5).slice(0, 12)]
  expect(piecesOf(drawn(late))[0]!.holes).toEqual([])
  // Of the 10 by 10 pixels, 5 columns lie left of the image and 3 rows below its last row, 511.
  expect(areaOf(drawn(square(-5, 505, 10)))).toBe(5 * 7)
})

test('a brush is round in mm and leaves no gaps', () => {
  const image = { ...IMAGE, pixelSpacing: [1, 0.5] as const }
  const dab = withStroke(undefined, { from: [100, 100], to: [100, 100], diameterMm: 10 }, 'add', image)!
  // Rows are 1 mm apart and columns 0.5 mm, so 10 mm are 20 pixels across but 10 down.
  expect([dab.width / 8, dab.height / 8]).toEqual([20, 10])
  expect(areaOf(dab) * 0.5).toBeCloseTo(Math.PI * 25, 0)
  const line = withStroke(undefined, { from: [100, 100], to: [200, 150], diameterMm: 10 }, 'add', image)!
  // The stroke is a rectangle with half a disc at each end. It runs 100 columns of 0.5 mm and 50
  // rows of 1 mm, hence 50 mm both ways.
  expect((areaOf(line) * 0.5) / (Math.PI * 25 + 10 * Math.hypot(50, 50))).toBeCloseTo(1, 2)
  expect(withStroke(line, { from: [100, 100], to: [200, 150], diameterMm: 10.1 }, 'take', image)).toBeUndefined()
})

test('lines enclose as much as the cells that they run round', () => {
  for (const region of [grownDisc(2), grownDisc(10), grownDisc(40), drawn(circle(100, 100, 10)), grown(['##########', '#.........', '##########']), grown(['#'])]) {
    const [{ outer, holes }] = piecesOf(region) as [ReturnType<typeof piecesOf>[0]]
    expect(holes).toEqual([])
    expect(enclosed(outer) / areaOf(region)).toBeCloseTo(1, 2)
    expect(outer.length).toBeLessThan(100)
  }
})

test('an outline with three straight sides is stored with its corners, not with each step along them', () => {
  // Without its lines the region has nothing but cells, so the three corners must be found again
  // from their steps. With them, the drawn polygon would simply be stored.
  const { lines: _, ...painted } = drawn([[60, 60], [460, 90], [200, 420]])
  expect(saved(new Map([['1.2', painted]]))[0]!.outer).toHaveLength(3)
})

test('holes belong to the piece around them', () => {
  const ring = withPolygon(drawn(circle(100, 100, 40)), circle(100, 100, 30), 'take', IMAGE)!
  const target = withPolygon(withPolygon(ring, circle(100, 100, 20), 'add', IMAGE), circle(95, 100, 5), 'take', IMAGE)!
  const pieces = piecesOf(withPolygon(target, circle(107, 100, 4), 'take', IMAGE)!)
  // The disc inside the ring's hole is a piece of its own. Its two holes belong to it and not to
  // the ring, which keeps the one of radius 30.
  expect(pieces.map(({ holes }) => holes.map((hole) => Math.round(Math.sqrt(enclosed(hole) / Math.PI))))).toEqual([[30], [5, 4]])
  expect(pieces.map(({ region }) => region.width / 8)).toEqual([80, 40])
  // Cells that meet only at a corner are separate pieces, whichever way the corner lies.
  expect(piecesOf(grown(['##..', '##..', '..##', '..##']))).toHaveLength(2)
  expect(piecesOf(grown(['.#', '#.']))).toHaveLength(2)
  // For holes it is the other way round: the two empty cells meet only at a corner and still form
  // one hole.
  expect(piecesOf(grown(['####', '#.##', '##.#', '####']))[0]!.holes).toHaveLength(1)
})

/** The outlines of a lesion as its file has them. */
const saved = (regions: ReadonlyMap<string, Region>, isRough = false): readonly StoredOutline[] =>
  storedPiecesOf({ regions: [...regions.values()], most: MAX_STORED_OUTLINES, image: IMAGE, isRough })
    .flatMap((pieces, at) => pieces.map((piece) => ({ sopInstanceUID: [...regions.keys()][at]!, ...piece })))

test('what is saved comes back as it was', () => {
  const regions = new Map([['1.2', withPolygon(drawn(circle(100, 100, 15), square(10, 10, 5)), circle(100, 100, 5), 'take', IMAGE)!], ['1.3', grownDisc(7)]])
  const outlines = saved(regions)
  expect(outlines.map(({ sopInstanceUID, holes }) => [sopInstanceUID, holes.length])).toEqual([['1.2', 1], ['1.2', 0], ['1.3', 0]])
  expect(regionsOf(outlines, IMAGE)).toEqual(regions)
  // Without the masks, the regions have to be rebuilt from the lines alone, which brings back the
  // area but not each cell.
  const fromLines = regionsOf(outlines.map(({ sopInstanceUID, outer, holes }) => ({ sopInstanceUID, outer, holes })), IMAGE)
  for (const [uid, region] of regions) expect(areaOf(fromLines.get(uid)!) / areaOf(region)).toBeCloseTo(1, 2)
})

test('three organs on 400 thin slices fit into the file of a study, and come back with their volume and their shape', () => {
  const hollow = withPolygon(drawn(circle(250, 250, 120), square(5, 5, 60)), circle(270, 240, 30), 'take', IMAGE)!
  const organs = {
    drawn: hollow,
    painted: withStroke(hollow, { from: [200, 200], to: [330, 300], diameterMm: 90 }, 'add', IMAGE)!,
    grown: grownDisc(120),
    'grown and painted': withStroke(grownDisc(120), { from: [30, 100], to: [40, 110], diameterMm: 30 }, 'add', IMAGE)!,
  }
  for (const [name, organ] of Object.entries(organs)) {
    const slices = new Map(Array.from({ length: 8 }, (_, at) => [`1.2.826.0.1.3680043.10.1.1.1.${at}`, organ]))
    const outlines = saved(slices, true)
    // Eight slices are stored and stand for 400, and the three organs are each taken to be as
    // large as this one.
    expect(3 * (400 / 8) * JSON.stringify(outlines).length, name).toBeLessThan(5 * 1024 * 1024)
    const back = [...regionsOf(JSON.parse(JSON.stringify(outlines)) as typeof outlines, IMAGE).values()]
    const area = back.reduce((sum, region) => sum + areaOf(region), 0)
    expect(area / 8 / areaOf(organ), name).toBeCloseTo(1, 5)
    // Other programs take the outer line alone where there is no mask.
    const read = outlines.reduce((sum, { outer, brushMaskRle }) => sum + (brushMaskRle ? areaOf(brushMaskRle) : enclosed(outer)), 0)
    expect(read / 8 / areaOf(organ), name).toBeCloseTo(1, 3)
    // Equal areas could hide a shape that has moved, so what was lost and what was added are
    // measured apart.
    const [missing, surplus] = [[organ, back[0]!], [back[0]!, organ]].map(([from, taken]) => areaBeyond(from!, taken!)) as [number, number]
    // Along all lines, which are about 1,300 pixels long.
    expect(missing + surplus, name).toBeLessThan(300)
  }
})

test('specks in a large region are left to its mask', () => {
  // The gaps lie 9 pixels apart, 25 in each direction, which makes 625 holes.
  const rows = Array.from({ length: 228 }, (_, y) => Array.from({ length: 228 }, (__, x) => (x % 9 === 4 && y % 9 === 4 ? '.' : '#')).join(''))
  const speckled = grown(rows)
  const outlines = saved(new Map([['1.2', speckled]]))
  expect(outlines[0]!.holes).toEqual([])
  expect(regionsOf(outlines, IMAGE).get('1.2')).toEqual(speckled)
})

test('a rim that is thinner than a pixel stays whole', () => {
  // The rim is 0.6 pixels wide, about five cells of an eighth, and would break up in whole pixels.
  const rim = withPolygon(drawn(circle(250, 250, 110)), circle(250, 250, 109.4), 'take', IMAGE)!
  expect(regionsOf(saved(new Map([['1.2', rim]])), IMAGE).get('1.2')).toEqual(rim)
})

test('no lesion is too large or in too many pieces for the file', () => {
  // Every other pixel of every other row is set, so none touches another and there are 4,096
  // pieces.
  const dust = regionOf({ x: 0, y: 0, width: 128, height: 128, resolution: 1, inside: Uint8Array.from({ length: 128 * 128 }, (_, at) => Number(at % 2 === 0 && (at >> 7) % 2 === 0)) })!
  const outlines = saved(new Map([['1.2', dust]]))
  expect(outlines).toHaveLength(MAX_STORED_OUTLINES)
  expect(regionsOf(outlines, IMAGE).get('1.2')).toEqual(dust)

  const { lines: _, ...large } = withPolygon(undefined, square(100, 100, 1800), 'add', { rows: 2048, columns: 2048 })!
  const [outline] = saved(new Map([['1.2', large]]))
  // The mask has two cells per pixel instead of eight, so x 100 becomes 200 and the width of 1,800
  // becomes 3,600. The area stays exact because the square ends on whole pixels.
  expect(validateBrushMaskRle(outline!.brushMaskRle)).toMatchObject({ resolution: 2, x: 200, width: 3600 })
  expect(areaOf(outline!.brushMaskRle!)).toBe(1800 ** 2)
})

test('where the file would refuse a mask, the lines around it are stored', () => {
  const refused = new Map([['1.2', { ...grownDisc(7), x: -3 }]])
  for (const outlines of [saved(refused), quickOutlinesOf(refused)]) {
    expect(outlines.map((outline) => Object.keys(outline))).toEqual([['sopInstanceUID', 'outer', 'holes']])
    // What lies beyond the image is gone.
    const left = changed(spansOf(grownDisc(7)), spansOf(grown(Array.from({ length: 14 }, () => '###'))), 'take')
    expect(areaOf(regionsOf(outlines, IMAGE).get('1.2')!) / areaOf(regionOfSpans(left)!)).toBeCloseTo(1, 1)
  }
})

test('regions unite at the finer cut', () => {
  const both = union([grownDisc(5), drawn(square(20, 10, 10))])!
  expect(both.resolution).toBe(8)
  // The square covers the whole disc, so the union is just its 10 by 10 pixels.
  expect(areaOf(both)).toBe(100)
  expect(cellsOf(both).inside.every((cell) => cell === 1)).toBe(true)
})

test('a line is stored as it was drawn, until something changes what it encloses', () => {
  const one = drawn(circle(100, 100, 15.3))
  // The first circle ends at x 115.3 and the second begins at 130, so they do not touch and both
  // keep their lines.
  const two = withPolygon(one, circle(140, 100, 10), 'add', IMAGE)!
  const outlines = saved(new Map([['1.2', two]]))
  expect(outlines.map((outline) => [Object.keys(outline), outline.outer.length > 20])).toEqual([[['sopInstanceUID', 'outer', 'holes'], true], [['sopInstanceUID', 'outer', 'holes'], true]])
  expect(regionsOf(outlines, IMAGE).get('1.2')).toEqual(two)
  // Where the image cuts it off, it runs along the border.
  const cutOff = drawn(circle(5, 50, 10))
  expect(Math.min(...cutOff.lines!.flat().map(([x]) => x))).toBe(0)
  expect(regionsOf(saved(new Map([['1.2', cutOff]])), IMAGE).get('1.2')).toEqual(cutOff)
  const late: Polygon = [...circle(50, 50, 10), ...circle(50, 50, 10.5).slice(0, 12)]
  const dab = { from: [100, 100], to: [100, 100], diameterMm: 40 } as const
  // Each of these merges, cuts, paints over or crosses a line, or unites regions, and a kept line
  // would no longer be sure to match the cells.
  const others = {
    touched: withPolygon(two, circle(120, 100, 6), 'add', IMAGE), cut: withPolygon(two, circle(100, 100, 3), 'take', IMAGE),
    painted: withStroke(two, dab, 'add', IMAGE), crossed: drawn(late), united: union([one, grownDisc(4)]),
  }
  for (const [name, region] of Object.entries(others)) expect(region!.lines, name).toBeUndefined()
})
