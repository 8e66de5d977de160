/** How the pixels of a frame are stored: all that decoding needs to know of a header, and whether it can be true. */
import { MAX_DICOM_FILE_BYTES } from '#shared/settings/limits.ts'
import { numbersOf, textOf, type ImageHeader } from '../headers/header-values.ts'
import { UnreadableImageError } from './unreadable-image.ts'

/** The kind of numbers in the pixels, which follows from the element that holds them. */
export type PixelKind = 'integer' | 'float' | 'double'

export type FrameLayout = {
  readonly rows: number
  readonly columns: number
  /** One sample for grey, three for colour. */
  readonly samplesPerPixel: number
  /** 1, 8, 16 or 32; for double precision 64. */
  readonly bitsAllocated: number
  /** How many bits hold the value, from the high bit down. The other bits may hold anything and do not count. */
  readonly bitsStored: number
  readonly highBit: number
  readonly isSigned: boolean
  readonly kind: PixelKind
  /** True where all red samples come first, then all green ones, then all blue ones. */
  readonly isPlanar: boolean
  readonly photometric: string
  /**
   * True where two neighbouring pixels share their colour, as Y1 Y2 Cb Cr. Decoders of compressed frames undo this
   * themselves.
   */
  readonly isHalved: boolean
}

const GREY = ['MONOCHROME1', 'MONOCHROME2', 'PALETTE COLOR']
const COLOUR = ['RGB', 'YBR_FULL', 'YBR_FULL_422', 'YBR_PARTIAL_422', 'YBR_ICT', 'YBR_RCT']
const FLOAT_BITS: Readonly<Record<PixelKind, number | undefined>> = { integer: undefined, float: 32, double: 64 }

export function frameLayoutOf(header: ImageHeader, { kind, compression }: { readonly kind: PixelKind; readonly compression?: string }): FrameLayout {
  const stated = (keyword: string, otherwise: number) => numbersOf(header[keyword])[0] ?? otherwise
  const samplesPerPixel = stated('SamplesPerPixel', 1)
  const bitsAllocated = FLOAT_BITS[kind] ?? stated('BitsAllocated', 16)
  const photometric = textOf(header.PhotometricInterpretation).toUpperCase() || (samplesPerPixel === 1 ? 'MONOCHROME2' : 'RGB')
  const bitsStored = Math.min(bitsAllocated, stated('BitsStored', bitsAllocated) || bitsAllocated)
  return {
    rows: stated('Rows', 0),
    columns: stated('Columns', 0),
    samplesPerPixel,
    bitsAllocated,
    bitsStored,
    highBit: Math.min(bitsAllocated, Math.max(bitsStored, stated('HighBit', 0) + 1)) - 1,
    isSigned: stated('PixelRepresentation', 0) === 1,
    kind,
    isPlanar: stated('PlanarConfiguration', 0) === 1,
    photometric,
    isHalved: compression === undefined && photometric.endsWith('_422'),
  }
}

/** The size of a frame in a file that is not compressed. */
export function nativeFrameBits({ rows, columns, samplesPerPixel, bitsAllocated, isHalved }: FrameLayout): number {
  return rows * columns * (isHalved ? 2 : samplesPerPixel) * bitsAllocated
}

/** Throws for a layout that cannot be a picture: a header may claim anything, and no memory is to be taken for it. */
export function assertShowable(layout: FrameLayout): void {
  const { rows, columns, samplesPerPixel, bitsAllocated, photometric } = layout
  if (!(rows > 0 && columns > 0)) throw new UnreadableImageError('damaged', `An image of ${columns} x ${rows} pixels`)
  const isKnown =
    (samplesPerPixel === 1 && GREY.includes(photometric)) || (samplesPerPixel === 3 && COLOUR.includes(photometric))
  if (!isKnown || ![1, 8, 16, 32, 64].includes(bitsAllocated)) {
    throw new UnreadableImageError('unsupported', `${samplesPerPixel} samples of ${bitsAllocated} bits in ${photometric}`)
  }
  if (rows * columns * samplesPerPixel * (bitsAllocated / 8) > MAX_DICOM_FILE_BYTES) {
    throw new UnreadableImageError('tooLarge', `A frame of ${columns} x ${rows} pixels`)
  }
}
