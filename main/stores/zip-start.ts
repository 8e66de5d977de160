/** Programs that unpack themselves are archives with the program in front, which the places in the archive do not count. */
import type { FileHandle } from 'node:fs/promises'

const END = { signature: Buffer.from('PK\x05\x06', 'latin1'), bytes: 22 }
/** Of archives for which the numbers of the usual end are too small; its locator stands between the two. */
const LARGE_END = { signature: Buffer.from('PK\x06\x06', 'latin1'), bytes: 56, locatorBytes: 20 }
const DIRECTORY = Buffer.from('PK\x01\x02', 'latin1')
const MAX_COMMENT_BYTES = 0xffff

/** Where in the file the archive begins; 0 also for what is no archive, of which its reader will tell. */
export async function findArchiveStart(file: FileHandle, size: number): Promise<number> {
  const read = async (position: number, length: number) => {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, position)
    return buffer.subarray(0, bytesRead)
  }
  const tailStart = Math.max(0, size - END.bytes - MAX_COMMENT_BYTES - LARGE_END.bytes - LARGE_END.locatorBytes)
  const tail = await read(tailStart, size - tailStart)
  const end = tail.lastIndexOf(END.signature)
  if (end < 0 || end + END.bytes > tail.length) return 0
  const largeEnd = end - LARGE_END.locatorBytes - LARGE_END.bytes
  const isLarge = largeEnd >= 0 && tail.subarray(largeEnd).indexOf(LARGE_END.signature) === 0
  const directoryEnd = tailStart + (isLarge ? largeEnd : end)
  const directoryBytes = isLarge ? Number(tail.readBigUInt64LE(largeEnd + 40)) : tail.readUInt32LE(end + 12)
  const directoryPlace = isLarge ? Number(tail.readBigUInt64LE(largeEnd + 48)) : tail.readUInt32LE(end + 16)
  const start = directoryEnd - directoryBytes - directoryPlace
  if (start <= 0) return 0
  const isDirectoryAt = async (position: number) => (await read(position, DIRECTORY.length)).equals(DIRECTORY)
  return !(await isDirectoryAt(directoryPlace)) && (await isDirectoryAt(directoryPlace + start)) ? start : 0
}
