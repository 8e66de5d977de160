/**
 * Moves slices to equal distances. A grid of voxels has all its slices equally far apart, but scanners may take them up to a
 * tenth closer or wider. Over many slices that adds up to several mm.
 */
import type { Voxels } from '#shared/images/voxel-type.ts'
import { giveWay } from './give-way.ts'

/** So many pixels of each slice are in memory twice at a time. */
const STRETCH = 1024

/**
 * Blends each slice from the two between which it lies. `places` are counted in slices, as they are before. Next to a blank
 * one nothing is blended, so that no tissue comes out too dark.
 */
export async function spreadSlices(voxels: Voxels, places: readonly number[], isBlank: (slice: number) => boolean, signal: AbortSignal): Promise<void> {
  const size = voxels.length / places.length
  const isRounded = !(voxels instanceof Float32Array)
  const sources = places.map((place) => {
    const [below, above] = [Math.floor(place), Math.ceil(place)]
    const nearest = Math.round(place)
    return isBlank(below) || isBlank(above) ? { below: nearest, above: nearest, share: 0 } : { below, above, share: place - below }
  })
  for (let from = 0; from < size; from += STRETCH) {
    await giveWay(signal)
    const to = Math.min(size, from + STRETCH)
    const before = places.map((_, slice) => voxels.slice(slice * size + from, slice * size + to))
    for (const [slice, { below, above, share }] of sources.entries()) {
      const [lower, upper] = [before[below]!, before[above]!]
      const start = slice * size + from
      for (let at = 0; at < to - from; at++) {
        const value = lower[at]! + (upper[at]! - lower[at]!) * share
        voxels[start + at] = isRounded ? Math.round(value) : value
      }
    }
  }
}
