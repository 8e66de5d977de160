/** Reads drawings that a scanner has stored beside the pixels, with one bit for each point. */
import type { DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getUint16, getUint16Array } from '#shared/dicom/dicom-values.ts'

export type OverlayPlane = {
  readonly rows: number
  readonly columns: number
  /** The column and row of the image on which the first point lies, counted from 0. They may be outside the image. */
  readonly x: number
  readonly y: number
  /** The points row after row, eight in each byte, the first one in its lowest bit. */
  readonly bits: Uint8Array
}

const ROWS = 0x0010
const COLUMNS = 0x0011
const ORIGIN = 0x0050
const DATA = 0x3000

/** A file has sixteen groups of elements, each of which may hold one overlay. */
const GROUPS = Array.from({ length: 16 }, (_, at) => (0x6000 + 2 * at) * 0x10000)

export const isOverlayElement = (tag: number): boolean => tag >>> 24 === 0x60

/** The file stores a position before the first pixel as a negative number of 16 bits. */
const signed = (value: number) => (value << 16) >> 16

function bitsOf(dataSet: DicomDataSet, tag: number): Uint8Array | undefined {
  // A copy is needed because the file's own bytes are dropped once its pixels are decoded.
  const bits = getBytes(dataSet, tag)?.slice()
  if (!bits || !dataSet.syntax.bigEndian || dataSet.elements.get(tag)?.vr === 'OB') return bits
  return bits.map((_, at) => bits[at ^ 1] ?? 0)
}

export function overlayPlanesOf(dataSet: DicomDataSet): readonly OverlayPlane[] {
  return GROUPS.flatMap((group) => {
    const bits = dataSet.elements.has(group + DATA) ? bitsOf(dataSet, group + DATA) : undefined
    const [rows = 0, columns = 0] = [ROWS, COLUMNS].map((tag) => getUint16(dataSet, group + tag))
    if (!bits || rows * columns === 0 || bits.length * 8 < rows * columns) return []
    const [row = 1, column = 1] = getUint16Array(dataSet, group + ORIGIN)
    return [{ rows, columns, x: signed(column) - 1, y: signed(row) - 1, bits }]
  })
}
