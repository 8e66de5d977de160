/** Makes small DICOM files for tests. Without further attributes it is a complete CT slice. */
import { deflateRawSync } from 'node:zlib'
import type { Attributes } from './attributes.ts'
import { elementHead, encodeDataSet, itemHead, type Syntax } from './encode-data-set.ts'

export type { Attributes } from './attributes.ts'

/**
 * Builds a whole file in memory from a few attributes. Missing attributes are filled in first,
 * because the identifiers in the file meta information and the size of the generated pixels are
 * both taken from the completed set. The data set is encoded without its pixels, the pixel element
 * is appended, and the preamble and meta information go in front. Completion and meta information
 * are also exported, so that other files can be made to agree with these.
 */
const SYNTAXES = {
  implicit: '1.2.840.10008.1.2',
  explicit: '1.2.840.10008.1.2.1',
  deflated: '1.2.840.10008.1.2.1.99',
  bigEndian: '1.2.840.10008.1.2.2',
} as const

/**
 * All fields are optional; without any, the file is explicit little endian with preamble and meta
 * information. When `frames` is given, `pixel` and the attribute PixelData are not used for the
 * pixels.
 */
export type Encoding = {
  /** One of the names, or the UID of a compressed syntax whose frames are given as `frames`. */
  readonly transferSyntax?: keyof typeof SYNTAXES | (string & {})
  /** Compressed frames, each with its fragments. */
  readonly frames?: readonly (readonly Uint8Array[])[]
  /** The value of each pixel, or of each sample of a coloured one. When absent, the values rise from pixel to pixel. */
  readonly pixel?: (x: number, y: number, frame: number, sample: number) => number
  /** False leaves out the first 132 bytes. */
  readonly preamble?: boolean
  /** False leaves out the file meta information too. */
  readonly meta?: boolean
  readonly undefinedLengths?: boolean
}

const CT_IMAGE = '1.2.840.10008.5.1.4.1.1.2'
const ROOT = '1.2.826.0.1.3680043.10.1'

/** The given attributes, and defaults for the others. */
export function completeAttributes(given: Attributes = {}): Attributes {
  // The identifiers build on each other: series 2, instance 3 gets the root followed by .1.2.3.
  // Files with the same numbers therefore get the same UIDs, and another SeriesNumber is enough to
  // make another series.
  const instanceNumber = given.InstanceNumber ?? 1
  const studyUid = given.StudyInstanceUID ?? `${ROOT}.1`
  const seriesUid = given.SeriesInstanceUID ?? `${studyUid}.${given.SeriesNumber ?? 1}`
  // The bit attributes follow what is given: BitsStored 12 alone leads to HighBit 11, and
  // BitsAllocated 8 alone to 8 stored bits and HighBit 7.
  const image: Attributes = {
    ...(given.SamplesPerPixel === 3
      ? { PhotometricInterpretation: 'RGB', PlanarConfiguration: 0 }
      : { SamplesPerPixel: 1, PhotometricInterpretation: 'MONOCHROME2' }),
    Rows: 8,
    Columns: 8,
    PixelSpacing: [1, 1],
    BitsAllocated: 16,
    BitsStored: given.BitsAllocated ?? 16,
    HighBit: Number(given.BitsStored ?? given.BitsAllocated ?? 16) - 1,
    PixelRepresentation: 0,
    // Without it, numbers that begin at 0 would be taken for greys.
    RescaleType: (given.Modality ?? 'CT') === 'CT' ? 'HU' : undefined,
  }
  // The given attributes come last, so one that is explicitly undefined removes its default, and
  // the encoder then leaves the element out.
  return {
    SOPClassUID: CT_IMAGE,
    SOPInstanceUID: `${seriesUid}.${instanceNumber}`,
    StudyDate: '20240105',
    Modality: 'CT',
    PatientName: 'Doe^Jane',
    PatientID: 'P1',
    StudyInstanceUID: studyUid,
    SeriesInstanceUID: seriesUid,
    SeriesNumber: 1,
    InstanceNumber: instanceNumber,
    ...('PixelData' in given && given.PixelData === undefined ? {} : image),
    ...given,
  }
}

/** `PixelData: undefined` makes a file without an image. */
export function makeDicom(given: Attributes = {}, encoding: Encoding = {}): Buffer {
  const name = encoding.transferSyntax ?? 'explicit'
  // A string that is not one of the names is taken as the UID itself and written as explicit
  // little endian.
  const uid = SYNTAXES[name as keyof typeof SYNTAXES] ?? name
  const syntax: Syntax = {
    explicit: uid !== SYNTAXES.implicit,
    bigEndian: uid === SYNTAXES.bigEndian,
    undefinedLengths: encoding.undefinedLengths,
  }
  // The pixels are kept apart because they need their own encoding. Their tag is higher than those
  // of the image attributes, so they go after the sorted elements.
  const { PixelData: pixelData, ...attributes } = completeAttributes(given)
  const parts = [encodeDataSet(attributes, syntax)]
  // A missing key means generated pixels, while a key that is present but undefined means none.
  if (pixelData !== undefined || !('PixelData' in given)) {
    parts.push(pixelElement(attributes, pixelData as Uint8Array | undefined, syntax, encoding))
  }
  const body = Buffer.concat(parts)
  // The preamble is 128 zero bytes and the letters DICM. Only the data set is deflated, since a
  // reader learns of the compression from the meta information.
  return Buffer.concat([
    encoding.preamble === false || encoding.meta === false ? Buffer.alloc(0) : Buffer.from('DICM'.padStart(132, '\0')),
    encoding.meta === false ? Buffer.alloc(0) : fileMeta(uid, attributes),
    uid === SYNTAXES.deflated ? deflateRawSync(body) : body,
  ])
}

export function fileMeta(transferSyntaxUid: string, attributes: Attributes): Buffer {
  // The meta information has this encoding whatever the syntax of the data set is.
  const syntax = { explicit: true, bigEndian: false }
  const meta = encodeDataSet(
    {
      '00020001:OB': Uint8Array.of(0, 1),
      '00020002:UI': attributes.SOPClassUID,
      '00020003:UI': attributes.SOPInstanceUID,
      '00020010:UI': transferSyntaxUid,
      '00020012:UI': ROOT,
    },
    syntax,
  )
  // The group length counts the bytes after its own element, so the rest has to be encoded first.
  return Buffer.concat([encodeDataSet({ '00020000:UL': meta.length }, syntax), meta])
}

function pixelElement(
  attributes: Attributes,
  given: Uint8Array | undefined,
  syntax: Syntax,
  { frames, pixel }: Encoding,
): Buffer {
  const vr = attributes.BitsAllocated === 8 && syntax.explicit ? 'OB' : 'OW'
  if (!frames) {
    // Given bytes must already be in the byte order of the syntax; only generated ones are adapted
    // to it.
    const bytes = given ?? Buffer.concat(rawFrames(attributes, syntax.bigEndian, pixel))
    const padded = bytes.length % 2 === 0 ? bytes : Buffer.concat([bytes, Buffer.alloc(1)])
    return Buffer.concat([elementHead(0x7fe00010, vr, padded.length, syntax), padded])
  }
  // The fragments of all frames follow one another, with nothing written to mark where a frame
  // begins.
  const fragments = frames.flat().map((fragment) => {
    const padded = Buffer.concat([fragment, Buffer.alloc(fragment.length % 2)])
    return Buffer.concat([itemHead(0xfffee000, padded.length, syntax), padded])
  })
  // The first, empty item is the offset table. Compressed pixels always have an undefined length,
  // so the closing delimiter is needed even without `undefinedLengths`.
  return Buffer.concat([
    elementHead(0x7fe00010, 'OB', 0xffffffff, syntax),
    itemHead(0xfffee000, 0, syntax),
    ...fragments,
    itemHead(0xfffee0dd, 0, syntax),
  ])
}

/**
 * The pixel at x 2, y 3 in frame 1 has 16 + 3 + 16 = 35 in its first sample and 67 in its second.
 */
const ramp = (x: number, y: number, frame: number, sample: number): number => x * 8 + y + frame * 16 + sample * 32

function rawFrames(attributes: Attributes, bigEndian: boolean, pixel: Encoding['pixel'] = ramp): Buffer[] {
  const [rows, columns, samples] = [attributes.Rows, attributes.Columns, attributes.SamplesPerPixel].map(Number) as [
    number,
    number,
    number,
  ]
  const bytesPerSample = Number(attributes.BitsAllocated) / 8
  const count = Number(attributes.NumberOfFrames ?? 1)
  return Array.from({ length: count }, (_, frame) => {
    const bytes = Buffer.alloc(rows * columns * samples * bytesPerSample)
    let at = 0
    for (let y = 0; y < rows; y++) {
      for (let x = 0; x < columns; x++) {
        for (let sample = 0; sample < samples; sample++, at += bytesPerSample) {
          // The mask below stores negative numbers as two's complement: -1000 becomes 64536.
          // Values of one byte wrap at 256.
          const value = Math.round(pixel(x, y, frame, sample))
          if (bytesPerSample === 1) bytes[at] = value
          else if (bigEndian) bytes.writeUInt16BE(value & 0xffff, at)
          else bytes.writeUInt16LE(value & 0xffff, at)
        }
      }
    }
    return bytes
  })
}
