import path from 'node:path'
import { makeSeries } from '../tests/dicom/make-series.ts'
import { writeDicomFiles } from '../tests/dicom/write-files.ts'

const SIZE = 512

/**
 * Writes slices as large as those of a scanner, half a megabyte each, into a folder of their own, and answers their paths.
 * With a tilted gantry each slice is shifted a little against the one before it.
 */
export function writeCtSeries(folder: string, slices: number, seriesNumber = 1, tiltDeg = 0): Promise<string[]> {
  const pixels = new Uint16Array(SIZE * SIZE)
  for (const index of pixels.keys()) {
    const [x, y] = [(index % SIZE) - SIZE / 2, Math.floor(index / SIZE) - SIZE / 2]
    const away = x * x + y * y
    // Tissue within a ring of bone. The bone is what the 3-D window shows.
    pixels[index] = away < 40_000 ? (away < 36_000 ? 1000 : 1700) + ((x * y) & 127) : 0
  }
  const image = {
    SeriesNumber: seriesNumber, Rows: SIZE, Columns: SIZE, RescaleIntercept: -1000, RescaleSlope: 1, WindowCenter: 40, WindowWidth: 400,
    PixelData: new Uint8Array(pixels.buffer),
  }
  const slide = Math.tan((tiltDeg * Math.PI) / 180)
  const images = makeSeries({ slices }, image).map((attributes, z) => ({ ...attributes, ImagePositionPatient: [0, z * slide, z] }))
  return writeDicomFiles(path.join(folder, `S${seriesNumber}`), images)
}
