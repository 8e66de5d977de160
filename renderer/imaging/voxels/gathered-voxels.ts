/**
 * The voxels of a series behind each other in one array. Each image is written into it as it arrives and need not be
 * kept, so the series is in memory only once.
 */
import type { Types } from '@cornerstonejs/core'
import { typeOfVoxels, type Voxels } from '#shared/images/voxel-type.ts'
import { giveWay } from './give-way.ts'
import type { SliceStack } from './grid-of-slices.ts'
import { newVoxels } from './series-values.ts'
import { spreadSlices } from './spread-slices.ts'
import { MprGeometryError } from './volume-errors.ts'

/** Moves the slices so that they follow each other in this order. Only one of them at a time is in memory twice. */
async function reorder(sliceAt: (index: number) => Voxels, order: readonly number[], signal: AbortSignal): Promise<void> {
  const left = new Set(order.keys())
  for (const first of left) {
    if (order[first] === first) continue
    const displaced = sliceAt(first).slice()
    let place = first
    for (; order[place] !== first; place = order[place]!) {
      sliceAt(place).set(sliceAt(order[place]!))
      left.delete(place)
      await giveWay(signal)
    }
    sliceAt(place).set(displaced)
    left.delete(place)
  }
}

/** `count` is the number of images. */
export function gatherVoxels(count: number) {
  let voxels: Voxels | undefined
  const missing = new Set(Array(count).keys())
  let black: number | undefined
  const sliceAt = (index: number) => voxels!.subarray((index * voxels!.length) / count, ((index + 1) * voxels!.length) / count) as Voxels
  return {
    /** The images that have not been written. */
    missing: missing as ReadonlySet<number>,
    add(image: Types.IImage, index: number): void {
      const pixels = image.getPixelData() as Voxels
      voxels ??= newVoxels(typeOfVoxels(pixels), pixels.length * count)
      if (pixels.length * count !== voxels.length) throw new MprGeometryError('inconsistent_geometry')
      if (pixels.constructor !== voxels.constructor && !(voxels instanceof Float32Array)) {
        // Hardly any series has images of several types. Floating point numbers hold the values of all.
        const narrow = voxels
        voxels = newVoxels('Float32Array', narrow.length)
        voxels.set(narrow)
      }
      sliceAt(index).set(pixels)
      black = image.invert ? Math.max(black ?? -Infinity, image.maxPixelValue) : Math.min(black ?? Infinity, image.minPixelValue)
      missing.delete(index)
    },
    /** Answers the voxels of the whole stack. The place of a missing image is black. */
    async finish({ order, places }: Pick<SliceStack, 'order' | 'places'>, signal: AbortSignal): Promise<Voxels> {
      for (const index of missing) sliceAt(index).fill(black!)
      await reorder(sliceAt, order, signal)
      if (places) await spreadSlices(voxels!, places, (slice) => missing.has(order[slice]!), signal)
      return voxels!
    },
  }
}
