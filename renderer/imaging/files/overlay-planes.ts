/** Reads drawings that a scanner has stored beside the pixels, with one bit for each point. */
import type { DicomDataSet } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getNumber, getUint16, getUint16Array } from '#shared/dicom/dicom-values.ts'
import { remember } from '#shared/remember.ts'

export type OverlayPlane = {
  readonly rows: number
  readonly columns: number
  /** The column and row of the image on which the first point lies, counted from 0. They may be outside the image. */
  readonly x: number
  readonly y: number
  /** The points row after row, eight in each byte, the first one in its lowest bit. */
  readonly bits: Uint8Array
}

/** An overlay as the file holds it. Its own frames follow each other bit by bit. */
export type StoredOverlay = OverlayPlane & {
  /** The frame of the image on which its first one lies, counted from 0. Absent where it lies on all frames. */
  readonly firstFrame?: number
  readonly frameCount: number
}

const ROWS = 0x0010
const COLUMNS = 0x0011
const FRAME_COUNT = 0x0015
const ORIGIN = 0x0050
const FIRST_FRAME = 0x0051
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

export function storedOverlaysOf(dataSet: DicomDataSet): readonly StoredOverlay[] {
  return GROUPS.flatMap((group) => {
    const bits = dataSet.elements.has(group + DATA) ? bitsOf(dataSet, group + DATA) : undefined
    const [rows = 0, columns = 0] = [ROWS, COLUMNS].map((tag) => getUint16(dataSet, group + tag))
    if (!bits || rows * columns === 0 || bits.length * 8 < rows * columns) return []
    const [row = 1, column = 1] = getUint16Array(dataSet, group + ORIGIN)
    const frameCount = getNumber(dataSet, group + FRAME_COUNT) ?? 1
    const first = getUint16(dataSet, group + FIRST_FRAME) ?? (frameCount > 1 ? 1 : undefined)
    return [{ rows, columns, x: signed(column) - 1, y: signed(row) - 1, bits, frameCount, ...(first && { firstFrame: first - 1 }) }]
  })
}

/** Copies out what lies on one frame of the image. Its own first point need not begin a byte. */
function planeOn(frame: number, { firstFrame = frame, frameCount, bits, ...plane }: StoredOverlay): readonly OverlayPlane[] {
  const own = frame - firstFrame
  const count = plane.rows * plane.columns
  if (own < 0 || own >= frameCount || (own + 1) * count > bits.length * 8) return []
  if (own === 0) return [{ ...plane, bits }]
  const [from, shift] = [Math.floor((own * count) / 8), (own * count) % 8]
  return [{ ...plane, bits: Uint8Array.from({ length: Math.ceil(count / 8) }, (_, at) => (bits[from + at]! >> shift) | ((bits[from + at + 1] ?? 0) << (8 - shift))) }]
}

const ofFrames = remember((overlays: readonly StoredOverlay[]) => {
  const onAll = overlays.every(({ firstFrame }) => firstFrame === undefined) ? overlays : undefined
  const found = new Map<number, readonly OverlayPlane[]>()
  return (frame: number) => {
    const planes = onAll ?? found.get(frame) ?? overlays.flatMap((overlay) => planeOn(frame, overlay))
    found.set(frame, planes)
    return planes
  }
})

/** The overlays of one frame of the image, counted from 0. Asked again, it answers the same list. */
export const overlaysOfFrame = (overlays: readonly StoredOverlay[], frame: number): readonly OverlayPlane[] => ofFrames(overlays)(frame)
