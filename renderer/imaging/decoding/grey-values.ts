/** Converts stored values to those of the modality. */
import { VOXEL_ARRAYS, voxelTypeFor, type Voxels, type VoxelType } from '#shared/images/voxel-type.ts'
import { lookUp } from '../headers/lookup-table.ts'
import type { ModalityMapping } from '../headers/modality-mapping.ts'
import type { FrameLayout } from './frame-layout.ts'
import { storedRange, type StoredValues } from './stored-values.ts'

type GreyValues = { readonly pixels: Voxels; readonly min: number; readonly max: number }

type Range = readonly [least: number, greatest: number]

/** The least and the greatest value. Anything that is no finite number is left out. */
export function rangeOf(values: StoredValues): Range {
  let min = Infinity
  let max = -Infinity
  for (let at = 0; at < values.length; at++) {
    const value = values[at]!
    if (value < min && value !== -Infinity) min = value
    if (value > max && value !== Infinity) max = value
  }
  return min <= max ? [min, max] : [0, 0]
}

/**
 * The type of the pixels. The images of a series should share it, so it follows from what an image could hold rather
 * than from what this one does.
 */
function typeFor(possible: Range, actual: Range, areWhole: boolean): VoxelType {
  const type = voxelTypeFor(...possible, areWhole)
  if (type !== 'Float32Array') return type
  return voxelTypeFor(Math.min(actual[0], Math.sign(possible[0])), actual[1], areWhole)
}

export function greyValues(stored: StoredValues, layout: FrameLayout, { slope, intercept, table }: ModalityMapping): GreyValues {
  if (table) {
    const pixels = new Uint16Array(stored.length)
    for (let at = 0; at < stored.length; at++) pixels[at] = lookUp(table, stored[at]!)
    const [min, max] = rangeOf(pixels)
    return { pixels, min, max }
  }
  const mapped = ([low, high]: Range): Range => {
    const [one, other] = [low * slope + intercept, high * slope + intercept]
    return one < other ? [one, other] : [other, one]
  }
  const [min, max] = mapped(rangeOf(stored))
  const areWhole = layout.kind === 'integer' && Number.isInteger(slope) && Number.isInteger(intercept)
  const ArrayType = VOXEL_ARRAYS[typeFor(mapped(storedRange(layout)), [min, max], areWhole)]
  const isIdentity = slope === 1 && intercept === 0
  // The stored numbers can stay in their memory: values that fit are the same bits under either type.
  const fits = ArrayType.BYTES_PER_ELEMENT === stored.BYTES_PER_ELEMENT
  const pixels = fits ? new ArrayType(stored.buffer, stored.byteOffset, stored.length) : new ArrayType(stored.length)
  if (!isIdentity) for (let at = 0; at < stored.length; at++) pixels[at] = stored[at]! * slope + intercept
  else if (!fits || (ArrayType === Float32Array && !(stored instanceof Float32Array))) pixels.set(stored)
  return { pixels, min, max }
}
