/** Brings the voxels to the graphics card. */
import type { Voxels } from '#shared/images/voxel-type.ts'
import { addToBlocks, blocksOf, coarseLayers } from '../voxels/blocks.ts'
import { writeHalfFloats } from '../voxels/half-floats.ts'
import type { VoxelStore } from '../voxels/voxel-store.ts'
import type { VolumeTextures } from './volume-textures.ts'

const SAMPLES = 50_000
const AIR_HU = -1000

/** Cut voxels get the value of air, or the lowest value of the volume if that is lower still. */
function pickAirFromData(voxels: Voxels): number {
  const stride = Math.max(1, Math.floor(voxels.length / SAMPLES))
  let lowest = Infinity
  for (let at = 0; at < voxels.length; at += stride) lowest = Math.min(lowest, voxels[at]!)
  const floor = voxels instanceof Uint8Array || voxels instanceof Uint16Array ? 0 : voxels instanceof Int16Array ? -32_768 : -Infinity
  return Math.max(floor, Math.min(lowest, AIR_HU))
}

/** Yields the share that is done after each slice. */
export function* writing(textures: VolumeTextures, { grid, voxels, removed }: VoxelStore): Generator<number> {
  const plane = grid.columns * grid.rows
  const blocks = blocksOf(grid)
  const coarse = coarseLayers(grid)
  const halfFloats = new Uint16Array(plane)
  const air = removed ? pickAirFromData(voxels) : 0
  for (let index = 0; index < grid.slices; index++) {
    const [from, to] = [index * plane, (index + 1) * plane]
    let slice = voxels.subarray(from, to) as Voxels
    const gone = removed?.subarray(from, to)
    if (gone?.includes(1)) slice = slice.map((value, at) => (gone[at] === 1 ? air : value)) as Voxels
    writeHalfFloats(slice, halfFloats)
    textures.writeSlice(index, halfFloats)
    addToBlocks(blocks, slice, index, grid)
    coarse.add(slice, index)
    yield index / grid.slices
  }
  textures.setBlocks(blocks)
  textures.writeCoarse(coarse.layers, coarse.size)
}
