/** The types of numbers in which voxels are kept. */
export const VOXEL_ARRAYS = { Uint8Array, Uint16Array, Int16Array, Float32Array } as const

export type VoxelType = keyof typeof VOXEL_ARRAYS
export type Voxels = InstanceType<(typeof VOXEL_ARRAYS)[VoxelType]>

export const typeOfVoxels = ({ constructor }: Voxels): VoxelType => constructor.name as VoxelType

const WHOLE_RANGES = [
  ['Uint8Array', 0, 255],
  ['Uint16Array', 0, 65_535],
  ['Int16Array', -32_768, 32_767],
] as const

/** The smallest type that holds all values from `lowest` to `highest`. */
export function voxelTypeFor(lowest: number, highest: number, areWhole: boolean): VoxelType {
  const whole = areWhole && WHOLE_RANGES.find(([, from, to]) => lowest >= from && highest <= to)
  return whole ? whole[0] : 'Float32Array'
}
