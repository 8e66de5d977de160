/** A thick slice: a plane that shows the tissue before and behind it as one. */
import { Enums, VolumeViewport, type Types } from '@cornerstonejs/core'
import { scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import type { VoxelGrid } from './voxel-grid.ts'

export type Slab = { readonly thicknessMm: number; readonly shows: 'mean' | 'greatest' | 'least' }

const { AVERAGE_INTENSITY_BLEND, MAXIMUM_INTENSITY_BLEND, MINIMUM_INTENSITY_BLEND } = Enums.BlendModes
const BLENDS = new Map<Enums.BlendModes, Slab['shows']>([
  [AVERAGE_INTENSITY_BLEND, 'mean'], [MAXIMUM_INTENSITY_BLEND, 'greatest'], [MINIMUM_INTENSITY_BLEND, 'least'],
])

/** The thick slice that a viewport shows. Answers undefined if it shows a thin one, or an image. */
export function slabOf(viewport: Types.IViewport | undefined): Slab | undefined {
  if (!(viewport instanceof VolumeViewport)) return undefined
  const shows = BLENDS.get(viewport.getBlendMode())
  // The toolkit counts from the plane to each side.
  return shows && { shows, thicknessMm: 2 * viewport.getSlabThickness() }
}

/** The way from the one side of a slab to the other, straight across it. All is counted in voxels. */
type Beam = {
  /** The axis of the grid that it runs along most. */
  readonly axis: number
  /** Along this axis, from the middle of the slab to either side. */
  readonly reach: number
  /** How far the beam gets along each axis while it passes one layer of voxels. */
  readonly slopes: Vector3
}

export function beamOf(through: Vector3): Beam {
  const axis = through.reduce((most, way, each) => (Math.abs(way) > Math.abs(through[most]!) ? each : most), 0)
  const length = through[axis]!
  return { axis, reach: Math.abs(length) / 2, slopes: scaled(through, 1 / length) }
}

/**
 * A layer that reaches into the slab by less than this share of its height does so only by rounding. As slabs are whole
 * millimetres thick, they often end just between two layers, and the brightest voxel must not come from the one beyond.
 */
const LEAST_SHARE = 0.01

/**
 * What a thin plane shows at a place: between two layers of voxels a mixture of both, according to its distance from each.
 * The place is that of a voxel but for its position along `axis`. Answers NaN beside the volume.
 */
export function valueBetween({ size, valueAt }: VoxelGrid, axis: number, place: Vector3): number {
  const [i, j, k] = place
  const [at, last] = [place[axis]!, size[axis]! - 1]
  if (!(at >= -0.5 && at <= last + 0.5)) return NaN
  const within = Math.min(last, Math.max(0, at))
  const layer = Math.floor(within + LEAST_SHARE)
  const valueIn = (each: number) => valueAt(axis === 0 ? each : i, axis === 1 ? each : j, axis === 2 ? each : k)
  const share = within - layer
  return share < LEAST_SHARE ? valueIn(layer) : (1 - share) * valueIn(layer) + share * valueIn(layer + 1)
}

/** What the slab shows at a place on its middle plane. Answers NaN where it lies beside the volume. */
export function valueThrough({ size, valueAt }: VoxelGrid, shows: Slab['shows'], place: Vector3, { axis, reach, slopes }: Beam): number {
  const middle = place[axis]!
  let [shares, sum, least, greatest] = [0, 0, Infinity, -Infinity]
  for (let layer = Math.round(middle - reach); layer <= Math.round(middle + reach); layer++) {
    const share = Math.min(layer + 0.5, middle + reach) - Math.max(layer - 0.5, middle - reach)
    if (share < LEAST_SHARE) continue
    const way = layer - middle
    const i = Math.round(place[0] + way * slopes[0])
    const j = Math.round(place[1] + way * slopes[1])
    const k = Math.round(place[2] + way * slopes[2])
    if (i < 0 || j < 0 || k < 0 || i >= size[0] || j >= size[1] || k >= size[2]) continue
    const value = valueAt(i, j, k)
    shares += share
    sum += share * value
    if (value < least) least = value
    if (value > greatest) greatest = value
  }
  if (shares === 0) return NaN
  return shows === 'mean' ? sum / shares : shows === 'least' ? least : greatest
}
