/** A ZIP archive opened for reading: its directory first, then the content of each entry. */
import { isUtf8 } from 'node:buffer'
import { type FileHandle, writeFile } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { crc32, createInflateRaw } from 'node:zlib'
import { type Entry, fromRandomAccessReaderPromise, getFileNameLowLevel, RandomAccessReader } from 'yauzl'
import { openFile } from '../../workers/header-parse/open-file.ts'

const READ_AHEAD_BYTES = 256 * 1024
const CHUNK_BYTES = 1024 * 1024

export type ZipEntry = Entry

export type ZipArchive = {
  readonly bytes: number
  /** As the archive declares it, before any entry is read. */
  readonly entryCount: number
  entries(): AsyncIterable<ZipEntry>
  /** Writes the entry's content to a new file; fails unless it has the declared length and checksum. */
  extract(entry: ZipEntry, target: string, signal: AbortSignal): Promise<void>
  close(): Promise<void>
}

/** The archive's directory is read in thousands of small steps; reading ahead makes few file reads of them. */
class ReadingAhead extends RandomAccessReader {
  readonly #file: FileHandle
  #block = { start: 0, data: Buffer.alloc(0) }
  #lastEnd = -1

  constructor(file: FileHandle) {
    super()
    this.#file = file
  }

  override read(target: Buffer, offset: number, length: number, position: number, callback: (error: Error | null) => void): void {
    this.#blockWith(position, length).then(({ start, data }) => {
      data.copy(target, offset, position - start, position - start + length)
      callback(null)
    }, callback)
  }

  async #blockWith(position: number, length: number) {
    const isContinued = position === this.#lastEnd
    this.#lastEnd = position + length
    const known = this.#block
    if (position >= known.start && position + length <= known.start + known.data.length) return known
    const data = Buffer.allocUnsafe(isContinued ? Math.max(length, READ_AHEAD_BYTES) : length)
    const { bytesRead } = await this.#file.read(data, 0, data.length, position)
    if (bytesRead < length) throw new Error('The archive ends too early')
    this.#block = { start: position, data: data.subarray(0, bytesRead) }
    return this.#block
  }
}

async function* readChunks(file: FileHandle, start: number, end: number): AsyncGenerator<Buffer> {
  for (let position = start; position < end; ) {
    const chunk = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, end - position))
    const { bytesRead } = await file.read(chunk, 0, chunk.length, position)
    if (bytesRead === 0) throw new Error('The archive ends too early')
    position += bytesRead
    yield chunk.subarray(0, bytesRead)
  }
}

async function* checked(chunks: AsyncIterable<Buffer>, { uncompressedSize, crc32: declaredSum }: ZipEntry): AsyncGenerator<Buffer> {
  let bytes = 0
  let sum = 0
  for await (const chunk of chunks) {
    bytes += chunk.length
    if (bytes > uncompressedSize) throw new Error('An entry is longer than declared')
    sum = crc32(chunk, sum)
    yield chunk
  }
  if (bytes !== uncompressedSize || sum !== declaredSum) throw new Error('An entry is damaged')
}

export async function openZipArchive(zipPath: string): Promise<ZipArchive> {
  const { file, size } = await openFile(zipPath)
  try {
    const zip = await fromRandomAccessReaderPromise(new ReadingAhead(file), size, { autoClose: false, decodeStrings: false })
    return {
      bytes: size,
      entryCount: zip.entryCount,
      entries: () => zip.eachEntry(),
      async extract(entry, target, signal) {
        const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true })
        const decode = entry.isCompressed() ? createInflateRaw({ chunkSize: READ_AHEAD_BYTES }) : new PassThrough()
        await pipeline(
          readChunks(file, fileDataStart, fileDataStart + entry.compressedSize),
          decode,
          (content: AsyncIterable<Buffer>) => writeFile(target, checked(content, entry), { flag: 'wx' }),
          { signal },
        )
      },
      close: () => file.close(),
    }
  } catch (error) {
    await file.close()
    throw error
  }
}

/** Many archivers write UTF-8 without saying so; what is none is taken for the code page of the first archivers. */
export function entryName(entry: ZipEntry): string {
  const UTF8_FLAG = 0x800
  return getFileNameLowLevel(isUtf8(entry.fileNameRaw) ? UTF8_FLAG : 0, entry.fileNameRaw, entry.extraFields, false)
}

export function isLink(entry: ZipEntry): boolean {
  const [FILE_KIND, LINK] = [0xf000, 0xa000]
  return ((entry.externalFileAttributes >>> 16) & FILE_KIND) === LINK
}
