/** The voxels of the volume that is drawn. They are a copy that only this thread has, so they can be smoothed and scaled. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { VOXEL_ARRAYS, type Voxels, type VoxelType } from '#shared/images/voxel-type.ts'

export type VoxelStore = { readonly grid: VolumeGrid; readonly voxels: Voxels; readonly removed?: Uint8Array }

const typeOf = (voxels: Voxels) => (Object.keys(VOXEL_ARRAYS) as VoxelType[]).find((type) => voxels instanceof VOXEL_ARRAYS[type])!

/** Joins the slices to one volume. If their number types differ, all become floating point numbers. */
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

/**
 * Scales an MR signal of fractions to values up to 4096. It has no scale of its own, and the graphics card holds
 * neither tiny values well nor any above 65,504.
 */
export function scaleSignal(voxels: Voxels): void {
  if (!(voxels instanceof Float32Array)) return
  let strongest = 0
  for (const value of voxels) if (Math.abs(value) > strongest && Number.isFinite(value)) strongest = Math.abs(value)
  if (strongest === 0) return
  const factor = STRONGEST_SIGNAL / strongest
  for (let at = 0; at < voxels.length; at++) voxels[at]! *= factor
}
