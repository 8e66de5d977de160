/*
 * Runs one line filter over all rows, then all columns, then all lines through the slices, each
 * pass working on the result of the one before. Being a generator, it works only while its caller
 * keeps asking; one left early leaves the voxels partly smoothed.
 */
import type { Voxels } from '#shared/images/voxel-type.ts'

type Dimensions = readonly [columns: number, rows: number, slices: number]

/**
 * Smooths in place: each value becomes the mean of itself, counted twice, and its two neighbours, along each of the
 * three directions. Yields the share that is done.
 */
export function* smoothing(voxels: Voxels, [columns, rows, slices]: Dimensions): Generator<number> {
  const areWhole = !(voxels instanceof Float32Array)
  const plane = columns * rows
  const line = new Float32Array(Math.max(columns, rows, slices))
  const smoothLine = (start: number, count: number, step: number) => {
    // The old values are copied first, as the neighbour before would otherwise already be
    // smoothed.
    for (let index = 0, at = start; index < count; index++, at += step) line[index] = voxels[at]!
    for (let index = 0, at = start; index < count; index++, at += step) {
      // At an end the value stands in for its missing neighbour: 0, 4, 8 becomes 1, 4, 7.
      const value = (line[Math.max(0, index - 1)]! + 2 * line[index]! + line[Math.min(count - 1, index + 1)]!) / 4
      voxels[at] = areWhole ? Math.floor(value + 0.5) : value
    }
  }
  const planes = 2 * slices + rows
  for (let slice = 0; slice < slices; slice++) {
    for (let row = 0; row < rows; row++) smoothLine(slice * plane + row * columns, columns, 1)
    yield slice / planes
  }
  for (let slice = 0; slice < slices; slice++) {
    for (let column = 0; column < columns; column++) smoothLine(slice * plane + column, rows, columns)
    yield (slices + slice) / planes
  }
  // This pass goes row by row, hence `rows` in the count of steps.
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) smoothLine(row * columns + column, slices, plane)
    yield (2 * slices + row) / planes
  }
}
