/** The volume in blocks of eight voxels a side, so that a look through it can pass over what is not seen. */
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'

const BLOCK = 8
/** Of the coarser volume by which surfaces are shaded. */
const COARSE = 4

export type Blocks = {
  readonly size: readonly [number, number, number]
  /** In and around each block: what lies between two voxels belongs to both. */
  readonly highest: Float32Array
}

export const blocksOf = ({ columns, rows, slices }: VolumeGrid): Blocks => {
  const size = [columns, rows, slices].map((count) => Math.ceil(count / BLOCK)) as [number, number, number]
  return { size, highest: new Float32Array(size[0] * size[1] * size[2]).fill(-Infinity) }
}

/** The blocks that hold a place or touch it. */
function around(place: number, count: number): readonly number[] {
  const block = Math.floor(place / BLOCK)
  const within = place % BLOCK
  const other = within === 0 ? block - 1 : within === BLOCK - 1 ? block + 1 : -1
  return other < 0 || other >= count ? [block] : [block, other]
}

/** Of each row of blocks, as a row of voxels has it. */
function highestOfRow(voxels: Voxels, start: number, columns: number, into: Float32Array): void {
  for (let block = 0; block < into.length; block++) {
    const end = Math.min(columns, (block + 1) * BLOCK + 1)
    let highest = -Infinity
    for (let column = Math.max(0, block * BLOCK - 1); column < end; column++) if (voxels[start + column]! > highest) highest = voxels[start + column]!
    into[block] = highest
  }
}

/** Takes one slice into account. */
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

/** How many blocks, straight or aslant, lie between each block and the next one that holds more than `seenFrom`; 0 there. */
export function distances({ size, highest }: Blocks, seenFrom: number): Uint8Array {
  const away = Uint8Array.from(highest, (value) => (value > seenFrom ? 0 : FARTHEST))
  const [across, down, deep] = size
  // One direction after the other gives the same as all at once: the farthest of the three counts.
  const spread = (count: number, step: number, starts: Iterable<number>) => {
    const line = new Uint8Array(count)
    for (const start of starts) {
      for (let place = 0; place < count; place++) line[place] = away[start + place * step]!
      for (let place = 0; place < count; place++) {
        let least = line[place]!
        for (let way = 1; way < least; way++) {
          const near = Math.min(place >= way ? line[place - way]! : FARTHEST, place + way < count ? line[place + way]! : FARTHEST)
          least = Math.min(least, Math.max(way, near))
        }
        away[start + place * step] = least
      }
    }
  }
  const places = function* (outer: number, outerStep: number, inner: number, innerStep: number) {
    for (let a = 0; a < outer; a++) for (let b = 0; b < inner; b++) yield a * outerStep + b * innerStep
  }
  spread(across, 1, places(deep, across * down, down, across))
  spread(down, across, places(deep, across * down, across, 1))
  spread(deep, across * down, places(down, across, across, 1))
  return away
}

const coarseSizeOf = ({ columns, rows, slices }: VolumeGrid) =>
  [columns, rows, slices].map((count) => Math.ceil(count / COARSE)) as [number, number, number]

/** Layer after layer the mean of four voxels along each side. */
export function coarseLayers(grid: VolumeGrid) {
  const size = coarseSizeOf(grid)
  const [across, down, deep] = size
  const layers = Array.from({ length: deep }, () => new Float32Array(across * down))
  const { columns, rows, slices } = grid
  const held = (block: number, count: number) => Math.min(COARSE, count - block * COARSE)
  return {
    size,
    layers,
    /** Each slice once. */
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
