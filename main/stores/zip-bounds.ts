/**
 * Finds where in its file an archive begins and ends. A program that unpacks itself stands before its archive, whose offsets
 * do not count it. Mail programs and careless copies leave bytes after the archive.
 */
import type { FileHandle } from 'node:fs/promises'

const END = { signature: Buffer.from('PK\x05\x06', 'latin1'), bytes: 22 }
/** The second end record of a large archive (ZIP64). It stands before the usual one, and a locator between the two. */
const LARGE_END = { signature: Buffer.from('PK\x06\x06', 'latin1'), bytes: 56, locatorBytes: 20 }
const DIRECTORY = Buffer.from('PK\x01\x02', 'latin1')
const MAX_COMMENT_BYTES = 0xffff

export type ZipBounds = {
  readonly start: number
  readonly end: number
  /** The directory is the archive's table of contents. */
  readonly directoryStart: number
  readonly directoryEnd: number
}

/** For a file that is no archive these are the bounds of the file; the error comes from whoever reads it as an archive. */
export async function findZipBounds(file: FileHandle, size: number): Promise<ZipBounds> {
  const read = async (position: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
    return buffer.subarray(0, bytesRead)
  }
  const tailStart = Math.max(0, size - END.bytes - MAX_COMMENT_BYTES - LARGE_END.bytes - LARGE_END.locatorBytes)
  const tail = await read(tailStart, size - tailStart)
  const at = tail.lastIndexOf(END.signature)
  if (at < 0 || at + END.bytes > tail.length) return { start: 0, end: size, directoryStart: size, directoryEnd: size }
  const end = Math.min(size, tailStart + at + END.bytes + tail.readUInt16LE(at + 20))
  const largeEnd = at - LARGE_END.locatorBytes - LARGE_END.bytes
  const isLarge = largeEnd >= 0 && tail.subarray(largeEnd).indexOf(LARGE_END.signature) === 0
  const directoryEnd = tailStart + (isLarge ? largeEnd : at)
  const directoryBytes = isLarge ? Number(tail.readBigUInt64LE(largeEnd + 40)) : tail.readUInt32LE(at + 12)
  const directoryOffset = isLarge ? Number(tail.readBigUInt64LE(largeEnd + 48)) : tail.readUInt32LE(at + 16)
  const start = directoryEnd - directoryBytes - directoryOffset
  const isDirectoryAt = async (position: number) => (await read(position, DIRECTORY.length)).equals(DIRECTORY)
  const isMoved = start > 0 && !(await isDirectoryAt(directoryOffset)) && (await isDirectoryAt(directoryOffset + start))
  return { start: isMoved ? start : 0, end, directoryStart: Math.max(0, directoryEnd - directoryBytes), directoryEnd }
}
