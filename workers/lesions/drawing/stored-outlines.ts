/** Converts the regions of a lesion to the outlines that are stored in the study's file, and back. */
import { validateBrushMaskRle } from '#shared/lesions/brush-mask.ts'
import { MAX_OUTLINE_HOLES, MAX_STORED_OUTLINES } from '#shared/settings/limits.ts'
import type { StoredOutline } from '#shared/lesions/volume-records.ts'
import { union, withPolygon } from './draw.ts'
import { piecesOf, type Piece } from './pieces.ts'
import type { Region, Resolution } from '../region.ts'
import type { ImageSize } from './hand-shapes.ts'
import { regionOfSpans, spansOf } from './spans.ts'

/** The keys are SOP Instance UIDs. */
type Regions = ReadonlyMap<string, Region>

/**
 * One outline for each piece on each image. The file holds a limited number of outlines, so the smallest pieces of a
 * very scattered lesion share the mask of another one, and nothing is lost.
 */
export function outlinesOf(regions: Regions): readonly StoredOutline[] {
  const most = Math.max(1, Math.floor(MAX_STORED_OUTLINES / regions.size))
  return [...regions].flatMap(([sopInstanceUID, region]) => {
    const pieces = piecesOf(region)
    return pieces.slice(0, most).map(({ outer, holes, region: own }, index): StoredOutline => {
      const others = index === most - 1 ? pieces.slice(most) : []
      const mask = union([own, ...others.map((piece: Piece) => piece.region)])!
      return { sopInstanceUID, outer, holes: holes.slice(0, MAX_OUTLINE_HOLES), brushMaskRle: storable(mask) }
    })
  })
}

/** One outline for each image, which is only the box around its mask. That is quick to make, and nothing is lost for this program. */
export const maskOutlinesOf = (regions: Regions): readonly StoredOutline[] =>
  [...regions].map(([sopInstanceUID, region]) => {
    const { x, y, width, height, resolution = 1 } = region
    const [left, top, right, bottom] = [x, y, x + width, y + height].map((cells) => cells / resolution) as [number, number, number, number]
    return { sopInstanceUID, outer: [[left, top], [right, top], [right, bottom], [left, bottom]], holes: [], brushMaskRle: storable(region) }
  })

/** The file limits the size of a mask. A larger one is stored at half the resolution. */
function storable(region: Region): Region {
  if (validateBrushMaskRle(region)) return region
  const { resolution, top, rows } = spansOf(region)
  const coarser = rows
    .filter((_, row) => (top + row) % 2 === 1)
    .map((row) => {
      const halved = row.map((column) => Math.round(column / 2))
      return halved.filter((column, at) => column !== halved[at % 2 === 0 ? at + 1 : at - 1])
    })
  return storable(regionOfSpans({ resolution: (resolution / 2) as Resolution, top: Math.floor(top / 2), rows: coarser })!)
}

/** Reads the masks. An outline without a mask is filled along its lines. */
export function regionsOf(outlines: readonly StoredOutline[], image: ImageSize): Regions {
  const regions = new Map<string, Region>()
  for (const { sopInstanceUID, outer, holes, brushMaskRle } of outlines) {
    const mask = brushMaskRle && validateBrushMaskRle(brushMaskRle)
    const own = mask ?? holes.reduce((rest, hole) => withPolygon(rest, hole, 'take', image), withPolygon(undefined, outer, 'add', image))
    const whole = union([regions.get(sopInstanceUID), own].filter((region) => region !== undefined))
    if (whole) regions.set(sopInstanceUID, whole)
  }
  return regions
}
