/** Inflates files whose data set is deflated. The meta header in front of it is not. */
import { DEFLATED_SYNTAX, hasDicomMarker, readMeta } from '#shared/dicom/dicom-data-set.ts'
import { dicomLimitError, MAX_DICOM_FILE_BYTES } from '#shared/settings/limits.ts'
import { joinBytes } from '../decoding/join-bytes.ts'

const FIRST_ELEMENT = 132
/** Some writers pad the deflated stream, or put its checksum and length behind it. */
const MOST_BYTES_BEHIND = 32
/** The browser inflates all that it is given before anybody can stop it, up to a thousand times as much. */
const FEED_BYTES = 16 * 1024

/**
 * Feeds a deflated stream to the browser, which refuses a stream with anything behind it and then drops what has not
 * been read. So the last bytes go in one by one, and a byte that is refused is no longer part of the stream. Answers
 * whether that happened.
 */
async function feed(deflated: Uint8Array<ArrayBuffer>, writer: WritableStreamDefaultWriter<BufferSource>): Promise<boolean> {
  const tail = Math.max(0, deflated.length - MOST_BYTES_BEHIND)
  for (let at = 0; at < tail; at += FEED_BYTES) await writer.write(deflated.subarray(at, Math.min(at + FEED_BYTES, tail)))
  for (let at = tail; at < deflated.length; at++) {
    const isTaken = await writer.write(deflated.subarray(at, at + 1)).then(() => true, () => false)
    if (!isTaken) return true
  }
  await writer.close()
  return false
}

async function inflate(deflated: Uint8Array<ArrayBuffer>, limit: number): Promise<readonly Uint8Array[]> {
  const { writable, readable } = new DecompressionStream('deflate-raw')
  const feeding = feed(deflated, writable.getWriter()).catch(() => false)
  const chunks: Uint8Array[] = []
  let total = 0
  const reader = readable.getReader()
  try {
    for (;;) {
      const { done, value } = await reader.read()
      if (done) return chunks
      total += value.length
      if (total > limit) break
      chunks.push(value)
    }
  } catch (error) {
    if (await feeding) return chunks
    throw error
  }
  await reader.cancel()
  throw dicomLimitError('fileTooLarge')
}

export const isDeflated = (file: Uint8Array): boolean => hasDicomMarker(file) && readMeta(file, FIRST_ELEMENT).transferSyntax === DEFLATED_SYNTAX

/** Fails if the file swells beyond the limit. Its meta header is left as it is. */
export async function inflateFile(file: Uint8Array, limit = MAX_DICOM_FILE_BYTES): Promise<Uint8Array<ArrayBuffer>> {
  const { position } = readMeta(file, FIRST_ELEMENT)
  const chunks = await inflate(file.subarray(position) as Uint8Array<ArrayBuffer>, limit)
  return joinBytes([file.subarray(0, position), ...chunks])
}
