import type { Attributes } from './attributes.ts'
import { makeDicom } from './make-dicom.ts'
import { makeSeries } from './make-series.ts'

type Phantom = {
  /** The name of the series. Its files have this name and a number. */
  readonly name: string
  readonly number: number
  readonly slices: number
  readonly sliceMm?: number
  /** The tilt of the gantry, by which each slice lies a little further back than the one below it. */
  readonly tiltDeg?: number
  readonly image: Attributes & { readonly PixelSpacing: readonly [row: number, column: number] }
}

/** The images of a body. `valueAt` answers its value at a point, in mm from its right, its front and its feet. */
export function makePhantom(
  { name, number, slices, sliceMm = 1, tiltDeg = 0, image }: Phantom,
  valueAt: (x: number, y: number, z: number) => number,
): [name: string, file: Buffer][] {
  const [rowMm, columnMm] = image.PixelSpacing
  const slide = Math.tan((tiltDeg * Math.PI) / 180) * sliceMm
  const series = makeSeries({ slices, spacing: sliceMm }, { ...image, SeriesNumber: number, SeriesDescription: name })
  return series.map((attributes, index) => {
    const [y, z] = [index * slide, index * sliceMm]
    const pixel = (column: number, row: number) => valueAt(column * columnMm, row * rowMm + y, z)
    return [`${name}${index + 1}`, makeDicom({ ...attributes, ImagePositionPatient: [0, y, z] }, { pixel })]
  })
}
