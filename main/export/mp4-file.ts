import { open } from 'node:fs/promises'

const HEADER_BYTES = 8
const LONG_HEADER_BYTES = 16

/** Whether the file consists of complete boxes, as MP4 calls its parts, among them the description of the film and its pictures. */
export async function isWholeMp4(path: string): Promise<boolean> {
  const file = await open(path)
  try {
    const { size } = await file.stat()
    const header = Buffer.alloc(LONG_HEADER_BYTES)
    const found = { moov: false, mdat: false }
    for (let position = 0; position + HEADER_BYTES <= size; ) {
      const { bytesRead } = await file.read(header, 0, LONG_HEADER_BYTES, position)
      const declared = header.readUInt32BE(0)
      const headerBytes = declared === 1 ? LONG_HEADER_BYTES : HEADER_BYTES
      // Length 0 stands for the rest of the file, and 1 for a length of eight bytes after the type.
      const bytes = declared === 0 ? size - position : declared === 1 ? Number(header.readBigUInt64BE(8)) : declared
      if (bytesRead < headerBytes || bytes < headerBytes || position + bytes > size) return false
      const type = header.toString('latin1', 4, 8)
      if (type === 'moov') found.moov = true
      if (type === 'mdat' && bytes > headerBytes) found.mdat = true
      position += bytes
    }
    return found.moov && found.mdat
  } finally {
    await file.close()
  }
}
