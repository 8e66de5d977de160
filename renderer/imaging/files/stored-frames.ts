/** Finds the bytes of a single frame in the stored pixels of a file. */
import { uint32At } from '#shared/dicom/dicom-data-set.ts'
import { nativeFrameBits, type FrameLayout } from '../decoding/frame-layout.ts'
import { swapBytes } from '../decoding/swap-bytes.ts'
import { UnreadableImageError } from '../decoding/unreadable-image.ts'
import type { StoredPixels } from './file-parts.ts'
import { joinBytes } from '../decoding/join-bytes.ts'

type Fragment = { readonly start: number; readonly end: number }
type StoredFrame = { readonly bytes: Uint8Array<ArrayBuffer>; readonly firstBit?: number }

const ITEM = 0xe000fffe
const HEAD = 8

/** The fragments of compressed pixels. The first one tells where frames begin, or is empty. */
function fragmentsOf({ file, offset }: StoredPixels): readonly Fragment[] {
  const fragments: Fragment[] = []
  // The delimiter behind the last fragment may be missing.
  for (let at = offset; at + HEAD <= file.length && uint32At(file, at, false) === ITEM; ) {
    const start = at + HEAD
    at = start + uint32At(file, at + 4, false)
    fragments.push({ start, end: at })
  }
  return fragments
}

/** The first bytes of a JPEG or JPEG-LS, of a JPEG 2000, of a JP2 file, and of RLE, where the first one may be any. */
const OPENINGS = [[0xff, 0xd8, 0xff], [0xff, 0x4f, 0xff], [0, 0, 0, 12, 0x6a, 0x50], [undefined, 0, 0, 0, 64, 0, 0, 0]]

/**
 * Sorts the fragments by frame, since each frame may be cut into several. Where the table of their beginnings is missing or
 * has another length, a frame is found by the bytes with which its codestream opens. In a format without such bytes, as JPEG XL,
 * each fragment is a frame.
 */
function fragmentsOfFrames(pixels: StoredPixels, frameCount: number): readonly (readonly Fragment[])[] {
  const [table, ...fragments] = fragmentsOf(pixels)
  if (!table || frameCount === 1) return [fragments]
  if (fragments.length === frameCount) return fragments.map((fragment) => [fragment])
  const { file } = pixels
  const isTold = table.end - table.start === frameCount * 4
  const starts = new Set(isTold ? Array.from({ length: frameCount }, (_, frame) => uint32At(file, table.start + frame * 4, false)) : [])
  const isOpening = ({ start }: Fragment) => OPENINGS.some((opening) => opening.every((byte, at) => byte === undefined || file[start + at] === byte))
  const hasOpenings = fragments.slice(0, 1).some(isOpening)
  const opensFrame = (fragment: Fragment) => (isTold ? starts.has(fragment.start - HEAD - table.end) : !hasOpenings || isOpening(fragment))
  const frames: Fragment[][] = []
  for (const fragment of fragments) {
    if (frames.length === 0 || opensFrame(fragment)) frames.push([])
    frames.at(-1)!.push(fragment)
  }
  return frames
}

/** A file of which the frame takes this share is not copied. One with more around its pixels would waste memory for as long as they are shown. */
const WHOLE_FILE = 0.9

function nativeFrame({ file, offset, length = 0, reversed }: StoredPixels, layout: FrameLayout, frame: number, mayTakeFile: boolean): StoredFrame {
  const bits = nativeFrameBits(layout)
  const firstBit = (frame * bits) % 8
  const from = Math.floor((frame * bits) / 8)
  const to = Math.ceil(((frame + 1) * bits) / 8)
  const there = Math.min(length, file.length - offset)
  if (to > there) throw new UnreadableImageError('damaged', `${there} bytes of pixels, not ${to}`, Math.floor((there * 8) / bits))
  // Bytes in reverse order can only be put right in whole groups, so a frame that begins or ends within a group takes
  // all of it along.
  const before = from % reversed
  const place = [offset + from - before, offset + to + ((reversed - (to % reversed)) % reversed)] as const
  const isWholeFile = mayTakeFile && to - from > WHOLE_FILE * file.length
  const bytes = swapBytes(isWholeFile ? (file.subarray(...place) as Uint8Array<ArrayBuffer>) : file.slice(...place), reversed)
  return { bytes: bytes.subarray(before), firstBit }
}

/**
 * Copies out one frame, counted from 0. With `mayTakeFile`, the bytes of an only frame may be those of the file itself, which can then be
 * read no more.
 */
export type FrameReader = (layout: FrameLayout, frame: number, mayTakeFile: boolean) => StoredFrame

export function frameReader(pixels: StoredPixels, frameCount: number): FrameReader {
  if (pixels.length !== undefined) return (layout, frame, mayTakeFile) => nativeFrame(pixels, layout, frame, mayTakeFile && frameCount === 1)
  const frames = fragmentsOfFrames(pixels, frameCount)
  return (_, frame) => {
    const fragments = frames[frame]
    if (!fragments) throw new UnreadableImageError('damaged', `${frames.length} compressed frames`, frames.length)
    if (fragments.length === 0 || fragments.at(-1)!.end > pixels.file.length) {
      throw new UnreadableImageError('damaged', `The compressed frame ${frame + 1} is not whole`)
    }
    return { bytes: joinBytes(fragments.map(({ start, end }) => pixels.file.subarray(start, end))) }
  }
}
