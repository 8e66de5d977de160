/** A ZIP archive opened for reading: its directory first, then the content of each entry. */
import { isUtf8 } from 'node:buffer'
import { writeFile as writeFileWithCallback } from 'node:fs'
import { type FileHandle, rm, writeFile } from 'node:fs/promises'
import { PassThrough } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { promisify } from 'node:util'
import { crc32, createInflateRaw, inflateRawSync } from 'node:zlib'
import { type Entry, fromRandomAccessReaderPromise, getFileNameLowLevel, RandomAccessReader, type ZipFile } from 'yauzl'
import { openFile } from '../../workers/header-parse/open-file.ts'
import { findZipBounds, type ZipBounds } from './zip-bounds.ts'

const READ_AHEAD_BYTES = 256 * 1024
const CHUNK_BYTES = 1024 * 1024
const SMALL_BYTES = 64 * 1024
const MAX_FURTHER_FIELDS = 50

/** Takes half the time of the `writeFile` that answers a promise, which matters with tens of thousands of files. */
const writeSmallFile = promisify(writeFileWithCallback)

export type ZipEntry = Entry

export type ZipArchive = {
  entries(): AsyncIterable<ZipEntry>
  /** Writes the entry's content to a new file; fails, and leaves none, unless it has the declared length and checksum. */
  extract(entry: ZipEntry, target: string, signal: AbortSignal): Promise<void>
  close(): Promise<void>
}

const tooShort = () => new Error('The archive ends too early')
const damaged = () => new Error('An entry is damaged')

/** Small entries are unpacked without streams, which would take longer than the content. */
export function isSmall({ compressedSize, uncompressedSize }: ZipEntry): boolean {
  return compressedSize <= SMALL_BYTES && uncompressedSize <= SMALL_BYTES
}

/** The directory and the small entries of an archive are read in thousands of small steps. Reading ahead makes that few reads of the file. */
class ReadingAhead extends RandomAccessReader {
  readonly #file: FileHandle
  readonly #archiveStart: number
  #block = { start: 0, length: 0, data: Promise.resolve(Buffer.alloc(0)) }

  constructor(file: FileHandle, archiveStart: number) {
    super()
    this.#file = file
    this.#archiveStart = archiveStart
  }

  override read(target: Buffer, offset: number, length: number, position: number, callback: (error: Error | null) => void): void {
    this.bytes(position, length).then((bytes) => {
      bytes.copy(target, offset)
      callback(null)
    }, callback)
  }

  async bytes(position: number, length: number): Promise<Buffer> {
    const known = this.#block
    const isKnown = position >= known.start && position + length <= known.start + known.length
    const block = isKnown ? known : this.#load(position, Math.max(length, READ_AHEAD_BYTES))
    this.#block = block
    const bytes = (await block.data).subarray(position - block.start, position - block.start + length)
    if (bytes.length < length) throw tooShort()
    return bytes
  }

  #load(start: number, length: number) {
    const read = this.#file.read(Buffer.allocUnsafe(length), 0, length, this.#archiveStart + start)
    return { start, length, data: read.then(({ buffer, bytesRead }) => buffer.subarray(0, bytesRead)) }
  }
}

async function* readChunks(file: FileHandle, start: number, end: number): AsyncGenerator<Buffer> {
  for (let position = start; position < end; ) {
    const chunk = Buffer.allocUnsafe(Math.min(CHUNK_BYTES, end - position))
    const { bytesRead } = await file.read(chunk, 0, chunk.length, position)
    if (bytesRead === 0) throw tooShort()
    position += bytesRead
    yield chunk.subarray(0, bytesRead)
  }
}

async function* checked(chunks: AsyncIterable<Buffer>, { uncompressedSize, crc32: declaredSum }: ZipEntry): AsyncGenerator<Buffer> {
  let bytes = 0
  let sum = 0
  for await (const chunk of chunks) {
    bytes += chunk.length
    if (bytes > uncompressedSize) throw damaged()
    sum = crc32(chunk, sum)
    yield chunk
  }
  if (bytes !== uncompressedSize || sum !== declaredSum) throw damaged()
}

function unpackSmall(packed: Buffer, entry: ZipEntry): Buffer {
  // One byte more than declared is enough to tell that the entry is damaged.
  const content = entry.isCompressed() ? inflateRawSync(packed, { maxOutputLength: entry.uncompressedSize + 1 }) : packed
  if (content.length !== entry.uncompressedSize || crc32(content) !== entry.crc32) throw damaged()
  return content
}

/**
 * The usual fields of an archive have room for 65,535 entries and for offsets below 4 GiB. Some archivers let larger numbers
 * begin again at 0 in them; here they are put right.
 */
async function* readDirectory(zip: ZipFile, { start, directoryEnd }: ZipBounds): AsyncGenerator<ZipEntry> {
  const [COUNTS, OFFSETS] = [2 ** 16, 2 ** 32]
  const countOn = () => {
    if (zip.entriesRead === zip.entryCount && start + Number(zip.readEntryCursor) < directoryEnd) zip.entryCount += COUNTS
  }
  // An archive that seems to begin at a multiple of 4 GiB begins at 0, and its offsets have begun again.
  const hasWrappedOffsets = start > 0 && start % OFFSETS === 0
  let free = 0
  countOn()
  for await (const entry of zip.eachEntry()) {
    countOn()
    // Real entries have a few further fields. Those of a hostile archive would fill the memory.
    entry.extraFields.splice(MAX_FURTHER_FIELDS)
    if (hasWrappedOffsets) {
      let offset = entry.relativeOffsetOfLocalHeader
      while (offset < free) offset += OFFSETS
      free = offset + entry.compressedSize
      entry.relativeOffsetOfLocalHeader = offset - start
    }
    yield entry
  }
}

export async function openZipArchive(zipPath: string): Promise<ZipArchive> {
  const { file, size } = await openFile(zipPath)
  try {
    const bounds = await findZipBounds(file, size)
    const { start, end } = bounds
    const reader = new ReadingAhead(file, start)
    const zip = await fromRandomAccessReaderPromise(reader, end - start, {
      autoClose: false,
      decodeStrings: false,
      // With this check one wrong size would make the whole archive unreadable. Each entry is checked when it is extracted.
      validateEntrySizes: false,
    })
    return {
      entries: () => readDirectory(zip, bounds),
      async extract(entry, target, signal) {
        const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true })
        if (isSmall(entry)) {
          const content = unpackSmall(await reader.bytes(fileDataStart, entry.compressedSize), entry)
          signal.throwIfAborted()
          return writeSmallFile(target, content, { flag: 'wx' })
        }
        const decode = entry.isCompressed() ? createInflateRaw({ chunkSize: READ_AHEAD_BYTES }) : new PassThrough()
        const content = readChunks(file, start + fileDataStart, start + fileDataStart + entry.compressedSize)
        const write = (chunks: AsyncIterable<Buffer>) => writeFile(target, checked(chunks, entry), { flag: 'wx' })
        await pipeline(content, decode, write, { signal }).catch(async (error: unknown) => {
          await rm(target, { force: true })
          throw error
        })
      },
      close: () => file.close(),
    }
  } catch (error) {
    await file.close()
    throw error
  }
}

/** Many archivers write UTF-8 without saying so. Other names are read in code page 437, the first one that archivers used. */
export function entryName(entry: ZipEntry): string {
  const UTF8_FLAG = 0x800
  return getFileNameLowLevel(isUtf8(entry.fileNameRaw) ? UTF8_FLAG : 0, entry.fileNameRaw, entry.extraFields, false)
}

export function isLink(entry: ZipEntry): boolean {
  const [FILE_KIND, LINK] = [0xf000, 0xa000]
  return ((entry.externalFileAttributes >>> 16) & FILE_KIND) === LINK
}
