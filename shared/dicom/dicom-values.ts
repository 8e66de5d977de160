/** Reads the value of one element. A value that is missing, blank or cut off by the end of the file counts as absent. */
import { uint16At, uint32At, type DicomDataSet } from './dicom-data-set.ts'
import { decodeDicomText } from './dicom-text.ts'

/** Answers the value's own bytes in the file, not a copy. */
export function getBytes(dataSet: DicomDataSet, tag: number): Uint8Array | undefined {
  const element = dataSet.elements.get(tag)
  if (!element || element.length === 0 || element.offset + element.length > dataSet.bytes.length) return undefined
  return dataSet.bytes.subarray(element.offset, element.offset + element.length)
}

export function getString(dataSet: DicomDataSet, tag: number): string | undefined {
  const bytes = getBytes(dataSet, tag)
  return bytes && decodeDicomText(bytes, dataSet.characterSets)
}

export function getStringArray(dataSet: DicomDataSet, tag: number): string[] | undefined {
  const values = getString(dataSet, tag)
    ?.split('\\')
    .map((value) => value.trim())
    .filter((value) => value !== '')
  return values && values.length > 0 ? values : undefined
}

/** Some devices write the decimal comma of their country. */
const numberIn = (text: string): number => Number(text.replace(',', '.'))

/** Reads one number that is written as text. An element with several values has none. */
export function getNumber(dataSet: DicomDataSet, tag: number): number | undefined {
  const text = getString(dataSet, tag)
  const number = text === undefined ? NaN : numberIn(text)
  return Number.isFinite(number) ? number : undefined
}

export function getNumberArray(dataSet: DicomDataSet, tag: number): number[] | undefined {
  const values = getString(dataSet, tag)?.split('\\').map(numberIn).filter(Number.isFinite)
  return values && values.length > 0 ? values : undefined
}

export function getUint16(dataSet: DicomDataSet, tag: number): number | undefined {
  const bytes = getBytes(dataSet, tag)
  return bytes && bytes.length >= 2 ? uint16At(bytes, 0, dataSet.syntax.bigEndian) : undefined
}

export function getUint32(dataSet: DicomDataSet, tag: number): number | undefined {
  const bytes = getBytes(dataSet, tag)
  return bytes && bytes.length >= 4 ? uint32At(bytes, 0, dataSet.syntax.bigEndian) : undefined
}

export function getUint16Array(dataSet: DicomDataSet, tag: number): number[] {
  const bytes = getBytes(dataSet, tag) ?? new Uint8Array(0)
  return Array.from({ length: Math.floor(bytes.length / 2) }, (_, index) => uint16At(bytes, index * 2, dataSet.syntax.bigEndian))
}

/** Reads whole numbers of 32 bits, which may be negative. */
export function getInt32Array(dataSet: DicomDataSet, tag: number): number[] {
  const bytes = getBytes(dataSet, tag) ?? new Uint8Array(0)
  return Array.from({ length: Math.floor(bytes.length / 4) }, (_, index) => uint32At(bytes, index * 4, dataSet.syntax.bigEndian) | 0)
}

/** Reads floating point numbers of 32 bits, as which presentation states store positions on images. */
export function getFloat32Array(dataSet: DicomDataSet, tag: number): number[] {
  const bytes = getBytes(dataSet, tag) ?? new Uint8Array(0)
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Array.from({ length: Math.floor(bytes.length / 4) }, (_, index) => view.getFloat32(index * 4, !dataSet.syntax.bigEndian))
}

export function getFloat64(dataSet: DicomDataSet, tag: number): number | undefined {
  const bytes = getBytes(dataSet, tag)
  return bytes && bytes.length >= 8 ? new DataView(bytes.buffer, bytes.byteOffset, 8).getFloat64(0, !dataSet.syntax.bigEndian) : undefined
}
