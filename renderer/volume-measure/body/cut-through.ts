/** Computes where a plane cuts through a body. */
import type { Vector3 } from '#shared/geometry/vectors.ts'
import type { Body } from '../../../workers/lesions/body/body.ts'

/**
 * A plane that is divided into cells. `start` is its first corner, and the others are the steps to the next cell, all
 * in columns, rows and slices of the series.
 */
export type CutPlane = { readonly start: Vector3; readonly right: Vector3; readonly down: Vector3 }

/** A rectangle of cells on the plane, counted from its start. */
export type CutArea = { readonly left: number; readonly top: number; readonly width: number; readonly height: number }

const OUTSIDE = 0
export const INSIDE = 1
export const BORDER = 2

/** Answers for each cell whether its middle lies outside of the body, inside, or inside next to a cell outside. */
export function cutThrough({ from, step, size, inside }: Body, { start, right, down }: CutPlane, { left, top, width, height }: CutArea): Uint8Array {
  const cells = new Uint8Array(width * height)
  const voxelAt = (column: number, row: number, axis: 0 | 1 | 2) =>
    Math.floor((start[axis] + (left + column + 0.5) * right[axis] + (top + row + 0.5) * down[axis] - from[axis]) / step[axis])
  for (let row = 0, at = 0; row < height; row++) {
    for (let column = 0; column < width; column++, at++) {
      const [x, y, z] = [voxelAt(column, row, 0), voxelAt(column, row, 1), voxelAt(column, row, 2)]
      if (x < 0 || y < 0 || z < 0 || x >= size[0] || y >= size[1] || z >= size[2]) continue
      cells[at] = inside[(z * size[1] + y) * size[0] + x]!
    }
  }
  for (let row = 0, at = 0; row < height; row++) {
    for (let column = 0; column < width; column++, at++) {
      if (cells[at] === OUTSIDE) continue
      const isEdge = column === 0 || row === 0 || column === width - 1 || row === height - 1
      if (isEdge || cells[at - 1] === OUTSIDE || cells[at + 1] === OUTSIDE || cells[at - width] === OUTSIDE || cells[at + width] === OUTSIDE) cells[at] = BORDER
    }
  }
  return cells
}
