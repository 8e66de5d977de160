/** Converts the regions of a lesion to the outlines that are stored in the study's file, and back. */
import { areaWithin } from '#shared/geometry/polygon.ts'
import { validateBrushMaskRle } from '#shared/lesions/brush-mask.ts'
import { MAX_OUTLINE_HOLES } from '#shared/settings/limits.ts'
import type { BrushMaskRle, Polygon, StoredOutline } from '#shared/lesions/volume-records.ts'
import { coarser } from './coarser.ts'
import { union, withLine } from './draw.ts'
import { piecesOf, type Piece } from './pieces.ts'
import { areaOf, FINE, type Region, type Resolution } from '../region.ts'
import { spansOfPolygon, type ImageSize } from './hand-shapes.ts'
import { rougher, TOLERANCE, widened } from './ring.ts'
import { changed, regionOfSpans, spansOf } from './spans.ts'

/** The keys are SOP Instance UIDs. */
type Regions = ReadonlyMap<string, Region>

/** One piece of a region, as the file has it for an image. */
export type StoredPiece = Omit<StoredOutline, 'sopInstanceUID'>

/**
 * A lesion that takes more bytes than this is stored less exactly. The masks of an organ take ten times the room of the lines around it, and
 * all lesions of a study have 5 MB.
 */
const MOST_BYTES = 500_000

/** About so many bytes of the file take a run of a mask and a point of a line. */
const [RUN_BYTES, POINT_BYTES] = [4, 16]

/** Whether the lesion with these regions is of an organ's size. */
export const isOrgan = (regions: Iterable<Region>): boolean =>
  [...regions].reduce((sum, { runs, lines }) => sum + (lines ? lines.flat().length * POINT_BYTES : runs.length * RUN_BYTES), 0) > MOST_BYTES

/** Of an organ, a mask with more runs than this is stored in larger cells, or not at all where lines do. */
const MOST_RUNS = 800

/** By how much the lines may be wrong, as a share of what they enclose. On a screen that has room for all of it, nobody sees that. */
const USUAL_SHARE = 0.001
/** The lines of a large region that have more points may be wrong by `STAIR` pixels, which leaves out the stairs of pixels that have grown. */
const MOST_POINTS = 250
const STAIR = 0.6
/** Of a large region, only its mask has the holes up to this size, in square pixels. Noise makes hundreds of them. */
const SPECK = 4

/** How much of a region may change its place in the file. A thin rim would fall apart in few lines or large cells. */
const MOST_MOVED = 0.1

/** Whether both are the same region but for what storing it may have changed along its edge. */
export const isAlike = (region: Region, other: Region): boolean =>
  2 * areaOf(union([region, other])!) - areaOf(region) - areaOf(other) <= MOST_MOVED * areaOf(region)

/** `most` is how many outlines each region may have. `isRough` is set for an organ. */
type ToStore = { readonly regions: readonly Region[]; readonly most: number; readonly image: ImageSize; readonly isRough: boolean }

const drawnPiecesOf = (lines: readonly Polygon[]): readonly StoredPiece[] => lines.map((outer) => ({ outer, holes: [] }))

/**
 * One outline for each piece of each region. The smallest pieces of a very scattered one share the mask of another piece, so that nothing
 * is lost.
 */
export function storedPiecesOf({ regions, most, image, isRough }: ToStore): readonly (readonly StoredPiece[])[] {
  /** The area in pixels by which the lines so far enclose too little. The next ones make up for it, so that saving changes no volume. */
  let owed = 0

  /** Whether `stored` can take the place of the region in the file. */
  function standsFor(region: Region, stored: Region | undefined): boolean {
    const missing = areaOf(region) + owed - (stored ? areaOf(stored) : 0)
    if (!stored || Math.abs(missing) > areaOf(region) / 1000 || !isAlike(region, stored)) return false
    owed = missing
    return true
  }

  function linesOf({ outer, region }: Piece): StoredPiece | undefined {
    const within = (line: Polygon) => filled({ outer: line, holes: [] }, image)
    const covered = within(outer)
    const line = widened(outer, areaOf(region) + owed - (covered ? areaOf(covered) : 0))
    return standsFor(region, within(line)) ? { outer: line, holes: [] } : undefined
  }

  function maskOf(region: Region): BrushMaskRle | undefined {
    const { resolution = 1, runs } = region
    if (!isRough) return storable(region)
    let cells = resolution
    while (cells > 1 && (runs.length * cells) / resolution > MOST_RUNS) cells = (cells / 2) as Resolution
    for (; cells < resolution; cells = (cells * 2) as Resolution) {
      const mask = coarser(region, cells, areaOf(region) + owed)
      if (standsFor(region, mask)) return storable(mask!)
    }
    return storable(region)
  }

  return regions.map((region) => {
    if (region.lines && region.lines.length <= most && !isRough) return drawnPiecesOf(region.lines)
    const pieces = roughPiecesOf(region)
    return pieces.slice(0, most).map((piece, index): StoredPiece => {
      const others = index === most - 1 ? pieces.slice(most) : []
      const { outer, region: own } = piece
      const isLarge = own.runs.length > MOST_RUNS
      // Not every reader takes the holes out of what the lines enclose.
      const isInLines = isRough && isLarge && own.resolution !== 1 && others.length === 0 && piece.holes.length === 0
      const lines = isInLines ? linesOf(piece) : undefined
      const holes = piece.holes.slice(0, MAX_OUTLINE_HOLES).filter((hole) => !isLarge || areaWithin(hole) > SPECK)
      return lines ?? withMask({ outer, holes }, maskOf(union([own, ...others.map((other) => other.region)])!))
    })
  })
}

function roughPiecesOf(region: Region): readonly Piece[] {
  const { width, height, resolution = 1, runs } = region
  const pieces = piecesOf(region, Math.max(TOLERANCE, (USUAL_SHARE * Math.max(width, height)) / resolution))
  const points = pieces.reduce((sum, { outer, holes }) => sum + [outer, ...holes].flat().length, 0)
  if (runs.length <= MOST_RUNS || points <= MOST_POINTS) return pieces
  const rough = (line: Polygon) => rougher(line, STAIR)
  return pieces.map(({ outer, holes, region: own }) => ({ outer: rough(outer), holes: holes.map(rough), region: own }))
}

/** The lines that were drawn, or else only the box around the mask. That is quick to make, and nothing is lost for this program. */
export const quickOutlinesOf = (regions: Regions): readonly StoredOutline[] =>
  [...regions].flatMap(([sopInstanceUID, region]): readonly StoredOutline[] => {
    if (region.lines) return drawnPiecesOf(region.lines).map((piece) => ({ sopInstanceUID, ...piece }))
    const mask = storable(region)
    if (!mask) return piecesOf(region).map(({ outer, holes }) => ({ sopInstanceUID, outer, holes }))
    const { x, y, width, height, resolution = 1 } = region
    const [left, top, right, bottom] = [x, y, x + width, y + height].map((cells) => cells / resolution) as [number, number, number, number]
    return [{ sopInstanceUID, outer: [[left, top], [right, top], [right, bottom], [left, bottom]], holes: [], brushMaskRle: mask }]
  })

const withMask = (lines: StoredPiece, brushMaskRle: BrushMaskRle | undefined): StoredPiece => (brushMaskRle ? { ...lines, brushMaskRle } : lines)

/**
 * The file limits the size of a mask. A larger one is stored at half the resolution. One that the file takes in no way is left out, and the lines
 * around it stand for it.
 */
function storable(region: Region | undefined): BrushMaskRle | undefined {
  const mask = validateBrushMaskRle(region)
  if (mask || !region || (region.resolution ?? 1) === 1) return mask
  const { resolution, top, rows } = spansOf(region)
  const halves = rows
    .filter((_, row) => (top + row) % 2 === 1)
    .map((row) => {
      const halved = row.map((column) => Math.round(column / 2))
      return halved.filter((column, at) => column !== halved[at % 2 === 0 ? at + 1 : at - 1])
    })
  return storable(regionOfSpans({ resolution: (resolution / 2) as Resolution, top: Math.floor(top / 2), rows: halves }))
}

/** Reads the masks. An outline without a mask is filled along its lines. */
export function regionsOf(outlines: readonly StoredOutline[], image: ImageSize): Regions {
  const regions = new Map<string, Region>()
  for (const { sopInstanceUID, brushMaskRle, ...lines } of outlines) {
    const before = regions.get(sopInstanceUID)
    const mask = brushMaskRle && validateBrushMaskRle(brushMaskRle)
    const isDrawn = !mask && lines.holes.length === 0
    const whole = isDrawn ? withLine(before, lines.outer, image) : union([before, mask ?? filled(lines, image)].filter((region) => region !== undefined))
    if (whole) regions.set(sopInstanceUID, whole)
  }
  return regions
}

function filled({ outer, holes }: StoredPiece, image: ImageSize): Region | undefined {
  const spansWithin = (line: Polygon) => spansOfPolygon(line, image, FINE)
  return regionOfSpans(holes.reduce((rest, hole) => changed(rest, spansWithin(hole), 'take'), spansWithin(outer)))
}
