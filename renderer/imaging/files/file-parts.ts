/** Splits a file into its header, which the toolkit gets, and its pixels, which stay in the file until a frame is decoded. */
import {
  DEFLATED_SYNTAX, DOUBLE_PIXEL_DATA, FLOAT_PIXEL_DATA, hasDicomMarker, parseDicomFile, PIXEL_DATA, readMeta, uint32At, UNDEFINED_LENGTH,
  type DicomDataSet,
} from '#shared/dicom/dicom-data-set.ts'
import type { PixelKind } from '../decoding/frame-layout.ts'
import { storedOverlaysOf, type StoredOverlay } from './overlay-planes.ts'
import { headerForToolkit, IMPLICIT, META_START } from './toolkit-header.ts'

export type StoredPixels = {
  readonly file: Uint8Array
  /** Where the value of the pixel element begins in the file. */
  readonly offset: number
  /** The length of that value in bytes. Absent where the pixels lie in fragments. */
  readonly length: number | undefined
  /** The transfer syntax. Absent where the pixels are not compressed. */
  readonly compression: string | undefined
  readonly kind: PixelKind
  /** How many bytes at a time stand in reverse order, which is more than 1 in big endian files. */
  readonly reversed: number
}

type FileParts = { readonly header: ArrayBuffer; readonly pixels?: StoredPixels; readonly overlays: readonly StoredOverlay[] }

const PIXEL_ELEMENTS: readonly (readonly [tag: number, kind: PixelKind])[] = [
  [PIXEL_DATA, 'integer'],
  [FLOAT_PIXEL_DATA, 'float'],
  [DOUBLE_PIXEL_DATA, 'double'],
]
const BYTES_OF_VR: Readonly<Record<string, number>> = { OB: 1, OF: 4, OL: 4, OD: 8 }

const EXPLICIT = '1.2.840.10008.1.2.1'
const BIG_ENDIAN = '1.2.840.10008.1.2.2'
/** An old maker's transfer syntax: an implicit little endian file in which only the pixels are big endian. */
const BIG_ENDIAN_PIXELS = '1.2.840.113619.5.2'

/** The pixels lie in fragments but are not compressed. */
const IN_FRAGMENTS_ONLY = '1.2.840.10008.1.2.1.98'

/** The tag of an item, read as one little endian number of four bytes. */
const FIRST_FRAGMENT = 0xe000fffe

/** The transfer syntax in which the data set is really written. Some files do not state it, and some state it wrongly. */
function syntaxOf({ syntax }: DicomDataSet, stated: string | undefined): string {
  if (!syntax.explicit) return IMPLICIT
  if (syntax.bigEndian) return BIG_ENDIAN
  return !stated || [IMPLICIT, BIG_ENDIAN, DEFLATED_SYNTAX].includes(stated) ? EXPLICIT : stated
}

export function takeApart(file: Uint8Array): FileParts {
  const dataSet = parseDicomFile(file, { until: PIXEL_DATA })
  if (!dataSet) throw new Error('No DICOM file')
  const meta = readMeta(file, hasDicomMarker(file) ? META_START : 0)
  const syntax = syntaxOf(dataSet, meta.transferSyntax)
  const [tag, kind] = PIXEL_ELEMENTS.find(([each]) => dataSet.elements.has(each)) ?? []
  const element = tag === undefined ? undefined : dataSet.elements.get(tag)
  // The head of the pixel element takes 12 bytes, or 8 in an implicit file.
  const headerEnd = element ? element.offset - (dataSet.syntax.explicit ? 12 : 8) : file.length
  const header = headerForToolkit(dataSet, meta.position, headerEnd, syntax)
  const overlays = storedOverlaysOf(dataSet)
  if (!element || !kind) return { header, overlays }
  // Compressed pixels have no length of their own, but some writers state how long all fragments are together.
  const isCompressed = ![IMPLICIT, EXPLICIT, BIG_ENDIAN].includes(syntax) && uint32At(file, element.offset, false) === FIRST_FRAGMENT
  const length = element.length === UNDEFINED_LENGTH || isCompressed ? undefined : element.length
  const reversed = dataSet.syntax.bigEndian || meta.transferSyntax === BIG_ENDIAN_PIXELS ? (BYTES_OF_VR[element.vr ?? ''] ?? 2) : 1
  const compression = length === undefined && syntax !== IN_FRAGMENTS_ONLY ? syntax : undefined
  return { header, overlays, pixels: { file, offset: element.offset, length, compression, kind, reversed } }
}
