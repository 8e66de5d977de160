import type { Voxels } from '#shared/images/voxel-type.ts'

type Dimensions = readonly [columns: number, rows: number, slices: number]

/** A quarter, a half and a quarter, along each line of one direction after the other. Answers the share done after each plane. */
export function* smoothing(voxels: Voxels, [columns, rows, slices]: Dimensions): Generator<number> {
  const areWhole = !(voxels instanceof Float32Array)
  const plane = columns * rows
  const line = new Float32Array(Math.max(columns, rows, slices))
  const smoothLine = (start: number, count: number, step: number) => {
    for (let place = 0, at = start; place < count; place++, at += step) line[place] = voxels[at]!
    for (let place = 0, at = start; place < count; place++, at += step) {
      const value = (line[Math.max(0, place - 1)]! + 2 * line[place]! + line[Math.min(count - 1, place + 1)]!) / 4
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
  for (let row = 0; row < rows; row++) {
    for (let column = 0; column < columns; column++) smoothLine(row * columns + column, slices, plane)
    yield (2 * slices + row) / planes
  }
}
