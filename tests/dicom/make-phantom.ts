import type { Attributes } from './attributes.ts'
import { makeDicom } from './make-dicom.ts'
import { makeSeries } from './make-series.ts'

type Phantom = {
  /** Of the series. Its files are called by it and their number. */
  readonly name: string
  readonly number: number
  readonly slices: number
  readonly sliceMm?: number
  /** Of the gantry: each slice lies a little further to the back than the one below it. */
  readonly tiltDeg?: number
  readonly image: Attributes & { readonly PixelSpacing: readonly [row: number, column: number] }
}

/** The images of a body by what stands at each place of it, in mm: from its right, from its front, from its feet. */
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
