/** What the head of a compressed frame states. It is read before a decoder takes memory for the frame. */

export type CodestreamHead = {
  readonly columns: number
  readonly rows: number
  /** The bits of one sample. */
  readonly bits: number
  /** Whether samples may be below zero, which only JPEG 2000 allows. */
  readonly isSigned?: boolean
  /** How many low bits of each sample a lossless JPEG has left out. */
  readonly pointTransform: number
  /** Whether a JPEG is of the lossless kind. */
  readonly isLossless?: boolean
  /** The number of the first component in a JPEG. Where components are numbered from 1, as usual, the first is brightness. */
  readonly firstComponent?: number
}

const uint16 = (bytes: Uint8Array, at: number) => ((bytes[at] ?? 0) << 8) | (bytes[at + 1] ?? 0)
const uint32 = (bytes: Uint8Array, at: number) => uint16(bytes, at) * 0x10000 + uint16(bytes, at + 2)

const JPEG_START = 0xffd8
const JPEG_2000_START = 0xff4f
/**
 * The byte of a JPEG 2000 that describes the samples of its first component: the highest bit tells whether they have a
 * sign, the others how many bits they have.
 */
export const SAMPLE_KIND = 42
const SCAN = 0xda
const LOSSLESS_FRAME = 0xc3
/** These markers lie in the range of the frame markers but hold tables. */
const NO_FRAME = [0xc4, 0xc8, 0xcc]
const JPEG_LS_FRAME = 0xf7

const isFrame = (marker: number) => marker === JPEG_LS_FRAME || (marker >= 0xc0 && marker <= 0xcf && !NO_FRAME.includes(marker))

const [JP2_START, JP2_CODESTREAM] = [0x6a502020, 0x6a703263]
const BOX_HEAD = 8

/** Some writers store a whole JP2 file, in which the codestream lies in one of several boxes. */
export function withoutBoxes(bytes: Uint8Array): Uint8Array {
  if (uint32(bytes, 4) !== JP2_START) return bytes
  for (let at = 0, length = 0; at + BOX_HEAD < bytes.length; at += length) {
    length = Math.max(BOX_HEAD, uint32(bytes, at))
    if (uint32(bytes, at + 4) === JP2_CODESTREAM) return bytes.subarray(at + BOX_HEAD)
  }
  return bytes
}

/** Reads the head of a compressed image. Answers undefined if it is of another kind, or states no size. */
export function codestreamHead(bytes: Uint8Array): CodestreamHead | undefined {
  if (uint16(bytes, 0) === JPEG_2000_START) {
    const [right, bottom, left, top] = [8, 12, 16, 20].map((at) => uint32(bytes, at)) as [number, number, number, number]
    const kind = bytes[SAMPLE_KIND] ?? 0
    return { columns: right - left, rows: bottom - top, bits: (kind & 0x7f) + 1, isSigned: kind > 0x7f, pointTransform: 0 }
  }
  if (uint16(bytes, 0) !== JPEG_START) return undefined
  let frame: Omit<CodestreamHead, 'pointTransform'> | undefined
  for (let at = 2; at < bytes.length; ) {
    // Any number of filling bytes may stand before a marker.
    if (bytes[at] !== 0xff || bytes[at + 1] === 0xff) {
      at++
      continue
    }
    const marker = bytes[at + 1]!
    const length = uint16(bytes, at + 2)
    if (isFrame(marker)) {
      frame = { bits: bytes[at + 4]!, rows: uint16(bytes, at + 5), columns: uint16(bytes, at + 7), firstComponent: bytes[at + 10], isLossless: marker === LOSSLESS_FRAME }
    }
    if (marker === SCAN) return frame && { ...frame, pointTransform: frame.isLossless ? bytes[at + 1 + length]! & 15 : 0 }
    at += 2 + length
  }
  return undefined
}
