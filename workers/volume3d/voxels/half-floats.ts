/** Converts voxels to half-precision numbers. Every graphics card can blend these, and whole numbers up to 2048 stay exact. */
import type { Voxels } from '#shared/images/voxel-type.ts'

const MOST = 65_504
const number = new Float32Array(1)
const bits = new Uint32Array(number.buffer)

function halfFloatOf(value: number): number {
  number[0] = Math.min(MOST, Math.max(-MOST, value))
  const [whole] = bits as unknown as [number]
  const sign = (whole >>> 16) & 0x8000
  const exponent = ((whole >>> 23) & 0xff) - 112
  if (exponent <= 0) {
    const shift = 14 - exponent
    return shift > 24 ? sign : sign | (((whole & 0x7fffff) | 0x800000) >>> shift)
  }
  return sign | ((exponent << 10) + ((whole & 0x7fffff) >>> 13) + ((whole >>> 12) & 1))
}

/** The converted numbers for all values of 16 bits, with a sign and without. */
const tables = new Map<boolean, Uint16Array>()

function tableFor(isSigned: boolean): Uint16Array {
  const known = tables.get(isSigned)
  if (known) return known
  const table = Uint16Array.from({ length: 65_536 }, (_, index) => halfFloatOf(isSigned ? (index << 16) >> 16 : index))
  tables.set(isSigned, table)
  return table
}

export function writeHalfFloats(voxels: Voxels, into: Uint16Array): void {
  if (voxels instanceof Float32Array) {
    for (let at = 0; at < voxels.length; at++) into[at] = halfFloatOf(voxels[at]!)
    return
  }
  const table = tableFor(voxels instanceof Int16Array)
  for (let at = 0; at < voxels.length; at++) into[at] = table[voxels[at]! & 0xffff]!
}
