/** Drawings that a scanner has stored beside the pixels: one bit for each point. */
import type { DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getUint16, getUint16Array } from '#shared/dicom/dicom-values.ts'

export type OverlayPlane = {
  readonly rows: number
  readonly columns: number
  /** The pixel of the image that its first point lies on, from 0. It may lie outside. */
  readonly x: number
  readonly y: number
  /** Row after row, eight points in each byte, the first one in its lowest bit. */
  readonly bits: Uint8Array
}

const ROWS = 0x0010
const COLUMNS = 0x0011
const ORIGIN = 0x0050
const DATA = 0x3000

/** Sixteen groups may hold one each. */
const GROUPS = Array.from({ length: 16 }, (_, at) => (0x6000 + 2 * at) * 0x10000)

export const isOverlayElement = (tag: number): boolean => tag >>> 24 === 0x60

/** Places before the first pixel are negative. */
const signed = (value: number) => (value << 16) >> 16

function bitsOf(dataSet: DicomDataSet, tag: number): Uint8Array | undefined {
  // The file's own bytes go once its pixels are decoded.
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
