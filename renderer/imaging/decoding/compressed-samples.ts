/**
 * Decodes compressed frames with the toolkit's decoders. Where one of them is wrong, its input or its output is
 * corrected here.
 */
import { decodeImageFrame } from '@cornerstonejs/dicom-image-loader'
import { joinBytes } from './join-bytes.ts'
import { codestreamHead, SAMPLE_KIND, withoutBoxes, type CodestreamHead } from './codestream-head.ts'
import { nativeFrameBits, type FrameLayout } from './frame-layout.ts'
import { interleaved, type Samples } from './native-samples.ts'
import { unpackRunLengths } from './run-lengths.ts'
import { storedRange } from './stored-values.ts'
import { UnreadableImageError } from './unreadable-image.ts'

type Shape = Pick<FrameLayout, 'rows' | 'columns' | 'samplesPerPixel' | 'bitsAllocated'>

type Decoded = {
  readonly pixelData: ArrayLike<number>
  /** For JPEG-LS: 0 where the samples come as planes, one behind the other. */
  readonly interleaveMode?: number
}

/** Outside a page the decoders do not find their own files, so tests name the folder. */
let partsFolder: string | undefined
export const findDecodersIn = (folder: string): void => void (partsFolder = folder)

/** Leaves out most of the header: the decoders would act upon more of it, each in its own way. */
async function decode(bytes: Uint8Array, syntax: string, shape: Shape): Promise<Decoded> {
  const frame = { ...shape, bitsStored: shape.bitsAllocated, pixelRepresentation: 0, planarConfiguration: 0, photometricInterpretation: '' }
  const options = { preScale: { enabled: false } }
  try {
    return await decodeImageFrame(frame as never, syntax, bytes as never, { wasmBasePath: partsFolder } as never, options as never, undefined as never)
  } catch (error) {
    // Most decoders are WebAssembly, which a policy can take away from the browser. The image itself is sound.
    throw typeof WebAssembly === 'undefined' ? new UnreadableImageError('forbidden', error) : error
  }
}

const RLE = '1.2.840.10008.1.2.5'
const DEFLATED_FRAMES = '1.2.840.10008.1.2.8.1'
/** The most bytes that one packed byte can stand for. */
const MOST_FROM_ONE: Readonly<Record<string, number>> = { [RLE]: 64, [DEFLATED_FRAMES]: 1032 }

export const packsBytes = (syntax: string): boolean => syntax in MOST_FROM_ONE

/** Unpacks a native frame whose bytes were packed without regard to what they mean. */
export async function unpackedBytes(packed: Uint8Array, syntax: string, layout: FrameLayout): Promise<Uint8Array<ArrayBuffer>> {
  const width = Math.max(1, layout.bitsAllocated / 8)
  const planes = layout.samplesPerPixel * width
  const length = nativeFrameBits(layout) / 8
  if (length > packed.length * MOST_FROM_ONE[syntax]!) {
    throw new UnreadableImageError('damaged', `${packed.length} packed bytes for ${length}`)
  }
  const columns = Math.ceil(length / planes)
  if (syntax === RLE) return unpackRunLengths(packed, { pixels: columns, columns: layout.columns, samples: layout.samplesPerPixel, bytesPerSample: width })
  return new Uint8Array((await decode(packed, syntax, { rows: 1, columns, samplesPerPixel: planes, bitsAllocated: 8 })).pixelData)
}

const JPEG = '1.2.840.10008.1.2.4.50'
const JPEG_XL = /^1\.2\.840\.10008\.1\.2\.4\.11[012]$/
const ANY_JPEG = /^1\.2\.840\.10008\.1\.2\.4\.[567]\d$/
const DEEP_JPEG = '1.2.840.10008.1.2.4.51'
const LOSSLESS_JPEG = '1.2.840.10008.1.2.4.70'

/**
 * Chooses by the codestream, since some files name another kind of JPEG than they hold. The decoder for more than 8
 * bits leaves colour as it is stored, and is slow.
 */
function decoderFor(syntax: string, head: CodestreamHead | undefined): string {
  if (!head || !ANY_JPEG.test(syntax)) return syntax
  return head.isLossless ? LOSSLESS_JPEG : head.bits === 8 ? JPEG : DEEP_JPEG
}

/**
 * Corrects a lossless JPEG with a point transform: the toolkit begins it with too high a value and leaves its samples
 * without their low bits.
 */
function undoPointTransform(samples: Samples, bits: number, left: number): void {
  const tooHigh = 2 ** (bits - 1) - 2 ** (bits - 1 - left)
  for (let at = 0; at < samples.length; at++) samples[at] = (samples[at]! - tooHigh) << left
}

const LOSSY = /^1\.2\.840\.10008\.1\.2\.4\.(?:5[0-5]|81|91|93|203)$/

/**
 * Limits values to what the header has bits for. Lossy compression goes beyond the brightest value, and white would
 * come out black.
 */
function cutOff(samples: Samples, layout: FrameLayout): void {
  const [least, most] = storedRange(layout)
  const values = layout.isSigned ? new Int16Array(samples.buffer) : samples
  for (let at = 0; at < values.length; at++) values[at] = Math.min(most, Math.max(least, values[at]!))
}

/**
 * The marker that ends a JPEG. Where it is missing some decoders refuse the whole picture, and others run on for
 * seconds behind one that is cut off.
 */
const END_OF_IMAGE = Uint8Array.of(0xff, 0xd9)

/**
 * The head of a JPEG with the marker that tells the decoder to convert no colours. Most JPEG whose header says red,
 * green and blue holds brightness and colour after all, and shows it by a marker of its own or by the numbers of its
 * components. Only a JPEG that shows neither gets this head.
 */
const START_OF_RGB = Uint8Array.of(0xff, 0xd8, 0xff, 0xee, 0, 14, 0x41, 0x64, 0x6f, 0x62, 0x65, 0, 100, 0, 0, 0, 0, 0)

type CodestreamSamples = {
  /** Those of each pixel side by side. */
  readonly samples: Samples
  /** Whether they are red, green and blue whatever the header says. */
  readonly isRgb: boolean
  /** How the samples are to be read, which the codestream may know better than the header. */
  readonly layout: FrameLayout
}

/**
 * Some scanners call values below zero unsigned in the header, where air would then be brighter than bone. A codestream
 * with a sign cannot be mistaken.
 */
function layoutOfSamples(layout: FrameLayout, head: CodestreamHead | undefined): FrameLayout {
  const isGrey = layout.samplesPerPixel === 1 && layout.photometric !== 'PALETTE COLOR'
  if (!head?.isSigned || layout.isSigned || !isGrey) return layout
  return { ...layout, isSigned: true, bitsStored: head.bits, highBit: head.bits - 1 }
}

export async function codestreamSamples(stored: Uint8Array, syntax: string, stated: FrameLayout): Promise<CodestreamSamples> {
  const bytes = withoutBoxes(stored)
  const head = codestreamHead(bytes)
  const layout = layoutOfSamples(stated, head)
  if (head && head.rows > 0 && (head.rows !== layout.rows || head.columns !== layout.columns)) {
    throw new UnreadableImageError('damaged', `${head.columns} x ${head.rows} pixels instead of ${layout.columns} x ${layout.rows}`)
  }
  if (head && head.bits > Math.max(8, layout.bitsAllocated)) {
    throw new UnreadableImageError('damaged', `${head.bits} bits in pixels of ${layout.bitsAllocated}`)
  }
  const decoder = decoderFor(syntax, head)
  const isPlainJpeg = decoder === JPEG
  const start = isPlainJpeg && layout.photometric === 'RGB' && head?.firstComponent === 0 ? START_OF_RGB : bytes.subarray(0, 2)
  const codestream = joinBytes([start, bytes.subarray(2), END_OF_IMAGE])
  // The toolkit sets samples of 8 bits with a sign to 0 where they are below zero. Read without the sign, they all come
  // out higher by this amount.
  const tooHigh = head?.isSigned && head.bits <= 8 ? 2 ** (head.bits - 1) : 0
  if (tooHigh) codestream[SAMPLE_KIND]! &= 0x7f
  const { pixelData, interleaveMode } = await decode(codestream, decoder, layout)
  const count = layout.rows * layout.columns * layout.samplesPerPixel
  if (pixelData.length !== count) throw new UnreadableImageError('damaged', `${pixelData.length} samples instead of ${count}`)
  const samples = new (layout.bitsAllocated > 8 ? Uint16Array : Uint8Array)(pixelData)
  if (tooHigh) for (let at = 0; at < count; at++) samples[at]! -= tooHigh
  const isCutByHeader = head && head.bits > Math.max(8, layout.bitsStored) && layout.highBit === layout.bitsStored - 1
  if (isCutByHeader && LOSSY.test(syntax) && (head.isSigned ?? false) === layout.isSigned) cutOff(samples, layout)
  if (head?.pointTransform) undoPointTransform(samples, head.bits, head.pointTransform)
  const isInPlanes = interleaveMode === 0 && layout.samplesPerPixel > 1
  // A header that speaks of halved colour, which only JPEG can hold, describes the file before another program compressed it.
  const isRgb = isPlainJpeg || JPEG_XL.test(syntax) || (!ANY_JPEG.test(syntax) && layout.photometric.endsWith('_422'))
  return { samples: isInPlanes ? interleaved(samples, layout.samplesPerPixel) : samples, isRgb, layout }
}
