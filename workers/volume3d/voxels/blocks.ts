/**
 * Coarse copies of the volume. Drawing passes over blocks of eight voxels a side in which there is nothing to see, and
 * shades surfaces by means of four voxels a side.
 */
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { pointAt, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'

const BLOCK = 8
/** The side of the voxels whose mean is used for shading. */
const COARSE = 4

export type Blocks = {
  readonly size: readonly [number, number, number]
  /** The highest value in each block and one voxel around it, since the graphics card blends neighbouring voxels. */
  readonly highest: Float32Array
}

export const blocksOf = ({ columns, rows, slices }: VolumeGrid): Blocks => {
  const size = [columns, rows, slices].map((count) => Math.ceil(count / BLOCK)) as [number, number, number]
  return { size, highest: new Float32Array(size[0] * size[1] * size[2]).fill(-Infinity) }
}

/** The same volume with one voxel for each block. */
export function gridOfBlocks(grid: VolumeGrid): VolumeGrid {
  const [columns, rows, slices] = blocksOf(grid).size
  const middle = (BLOCK - 1) / 2
  const spacing = grid.spacing.map((mm) => mm * BLOCK) as unknown as Vector3
  return { ...grid, columns, rows, slices, spacing, origin: pointAt(grid, [middle, middle, middle]) }
}

/** The blocks to which a voxel counts along one direction: its own and, at its edge, the one beside it. */
function around(index: number, count: number): readonly number[] {
  const block = Math.floor(index / BLOCK)
  const within = index % BLOCK
  const other = within === 0 ? block - 1 : within === BLOCK - 1 ? block + 1 : -1
  return other < 0 || other >= count ? [block] : [block, other]
}

/** The highest value that one row of voxels has in each block. */
function highestOfRow(voxels: Voxels, start: number, columns: number, into: Float32Array): void {
  for (let block = 0; block < into.length; block++) {
    const end = Math.min(columns, (block + 1) * BLOCK + 1)
    let highest = -Infinity
    for (let column = Math.max(0, block * BLOCK - 1); column < end; column++) if (voxels[start + column]! > highest) highest = voxels[start + column]!
    into[block] = highest
  }
}

/** Notes the highest values of a slice in its blocks. Must be called once for each slice. */
export function addToBlocks({ size, highest }: Blocks, slice: Voxels, index: number, { columns, rows }: VolumeGrid): void {
  const [across, down, deep] = size
  const row = new Float32Array(across)
  const layers = around(index, deep)
  for (let y = 0; y < rows; y++) {
    highestOfRow(slice, y * columns, columns, row)
    for (const layer of layers) {
      for (const line of around(y, down)) {
        const start = (layer * down + line) * across
        for (let block = 0; block < across; block++) if (row[block]! > highest[start + block]!) highest[start + block] = row[block]!
      }
    }
  }
}

const FARTHEST = 60

/**
 * The distance from each block to the nearest one with a value above `seenFrom`, counted in blocks, whether straight or
 * diagonal. 0 is such a block itself.
 */
export function distances({ size, highest }: Blocks, seenFrom: number): Uint8Array {
  const away = Uint8Array.from(highest, (value) => (value > seenFrom ? 0 : FARTHEST))
  const [across, down, deep] = size
  // The distance is that of the direction in which the other block is farthest, so the three directions can be searched
  // one after the other.
  const spread = (count: number, step: number, starts: Iterable<number>) => {
    const line = new Uint8Array(count)
    for (const start of starts) {
      for (let index = 0; index < count; index++) line[index] = away[start + index * step]!
      for (let index = 0; index < count; index++) {
        let least = line[index]!
        for (let way = 1; way < least; way++) {
          const near = Math.min(index >= way ? line[index - way]! : FARTHEST, index + way < count ? line[index + way]! : FARTHEST)
          least = Math.min(least, Math.max(way, near))
        }
        away[start + index * step] = least
      }
    }
  }
  const lineStarts = function* (outer: number, outerStep: number, inner: number, innerStep: number) {
    for (let a = 0; a < outer; a++) for (let b = 0; b < inner; b++) yield a * outerStep + b * innerStep
  }
  spread(across, 1, lineStarts(deep, across * down, down, across))
  spread(down, across, lineStarts(deep, across * down, across, 1))
  spread(deep, across * down, lineStarts(down, across, across, 1))
  return away
}

const coarseSizeOf = ({ columns, rows, slices }: VolumeGrid) =>
  [columns, rows, slices].map((count) => Math.ceil(count / COARSE)) as [number, number, number]

/** A volume whose voxels are the mean of four voxels along each side. */
export function coarseLayers(grid: VolumeGrid) {
  const size = coarseSizeOf(grid)
  const [across, down, deep] = size
  const layers = Array.from({ length: deep }, () => new Float32Array(across * down))
  const { columns, rows, slices } = grid
  const held = (block: number, count: number) => Math.min(COARSE, count - block * COARSE)
  return {
    size,
    layers,
    /** Adds a slice to the coarse volume. Must be called once for each slice. */
    add(slice: Voxels, index: number) {
      const deepBlock = Math.floor(index / COARSE)
      const layer = layers[deepBlock]!
      const sums = new Float32Array(across)
      for (let y = 0; y < down; y++) {
        const lines = held(y, rows)
        sums.fill(0)
        for (let line = 0; line < lines; line++) {
          const start = (y * COARSE + line) * columns
          for (let column = 0; column < columns; column++) sums[(column / COARSE) | 0]! += slice[start + column]!
        }
        const share = 1 / (lines * held(deepBlock, slices))
        for (let x = 0; x < across; x++) layer[y * across + x]! += (sums[x]! * share) / held(x, columns)
      }
    },
  }
}
