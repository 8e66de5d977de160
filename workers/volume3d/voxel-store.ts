/** The voxels of the one volume that is shown: as they came, and what has been cut away. Nobody else has this copy. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { VOXEL_ARRAYS, type Voxels, type VoxelType } from '#shared/images/voxel-type.ts'
import { addToBlocks, blocksOf, coarseLayers } from './blocks.ts'
import { writeHalfFloats } from './half-floats.ts'
import type { Painter } from './volume-painter.ts'

export type VoxelStore = { readonly grid: VolumeGrid; readonly voxels: Voxels; readonly removed?: Uint8Array }

const typeOf = (voxels: Voxels) => (Object.keys(VOXEL_ARRAYS) as VoxelType[]).find((type) => voxels instanceof VOXEL_ARRAYS[type])!

/** Slices of several types have room in the widest. */
export function joined(slices: readonly Voxels[]): Voxels {
  const types = new Set(slices.map(typeOf))
  const all = new VOXEL_ARRAYS[types.size === 1 ? [...types][0]! : 'Float32Array'](slices.reduce((sum, { length }) => sum + length, 0))
  let at = 0
  for (const slice of slices) {
    all.set(slice, at)
    at += slice.length
  }
  return all
}

const STRONGEST_SIGNAL = 4096

/** An MR signal has no scale of its own. Where it is not in whole numbers, it gets one that the graphics card holds well: nothing above 65,504. */
export function scaleSignal(voxels: Voxels): void {
  if (!(voxels instanceof Float32Array)) return
  let strongest = 0
  for (const value of voxels) if (Math.abs(value) > strongest && Number.isFinite(value)) strongest = Math.abs(value)
  if (strongest === 0) return
  const factor = STRONGEST_SIGNAL / strongest
  for (let at = 0; at < voxels.length; at++) voxels[at]! *= factor
}

const SAMPLES = 50_000
const AIR_HU = -1000

/** What stands where something was cut away. */
function pickAirFromData(voxels: Voxels): number {
  const stride = Math.max(1, Math.floor(voxels.length / SAMPLES))
  let lowest = Infinity
  for (let at = 0; at < voxels.length; at += stride) lowest = Math.min(lowest, voxels[at]!)
  const floor = voxels instanceof Uint8Array || voxels instanceof Uint16Array ? 0 : voxels instanceof Int16Array ? -32_768 : -Infinity
  return Math.max(floor, Math.min(lowest, AIR_HU))
}

/** Gives the painter all that it draws, and answers how much of it is done after each slice. */
export function* writing(painter: Painter, { grid, voxels, removed }: VoxelStore): Generator<number> {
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
    painter.writeSlice(index, halfFloats)
    addToBlocks(blocks, slice, index, grid)
    coarse.add(slice, index)
    yield index / grid.slices
  }
  painter.writeBlocks(blocks)
  painter.writeCoarse(coarse.layers, coarse.size)
}
