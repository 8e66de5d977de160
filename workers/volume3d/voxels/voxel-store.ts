/** The voxels of the volume that is drawn. Only this thread uses them, so they can be smoothed and scaled. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'

export type VoxelStore = { readonly grid: VolumeGrid; readonly voxels: Voxels; readonly removed?: Uint8Array }

/** Air has Hounsfield units far below 0, and there is some in every volume. */
export function hasNegative(voxels: Voxels): boolean {
  for (let at = 0; at < voxels.length; at++) if (voxels[at]! < 0) return true
  return false
}

const STRONGEST_SIGNAL = 4096

/**
 * Scales an MR signal of fractions to values up to 4096. It has no scale of its own, and the graphics card holds
 * neither tiny values well nor any above 65,504. Voxels without a number, as many maps have them around the patient, become as
 * dark as the darkest.
 */
export function scaleSignal(voxels: Voxels): void {
  if (!(voxels instanceof Float32Array)) return
  let [strongest, lowest] = [0, Infinity]
  for (const value of voxels) {
    if (!Number.isFinite(value)) continue
    if (Math.abs(value) > strongest) strongest = Math.abs(value)
    if (value < lowest) lowest = value
  }
  if (strongest === 0) return
  const factor = STRONGEST_SIGNAL / strongest
  for (let at = 0; at < voxels.length; at++) voxels[at] = (Number.isFinite(voxels[at]!) ? voxels[at]! : lowest) * factor
}

/** Gives the brightest tissue the highest values where the file has stored white as the lowest one. */
export function turnOver(voxels: Voxels): void {
  let [lowest, highest] = [Infinity, -Infinity]
  for (const value of voxels) {
    if (value < lowest && Number.isFinite(value)) lowest = value
    if (value > highest && Number.isFinite(value)) highest = value
  }
  for (let at = 0; at < voxels.length; at++) voxels[at] = highest - voxels[at]! + lowest
}
