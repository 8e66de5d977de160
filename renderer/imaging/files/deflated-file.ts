/**
 * The toolkit cannot read a deflated data set. Here the part after the file's meta header is inflated and the
 * header rewritten to name the plain transfer syntax.
 */
import { DEFLATED_SYNTAX, hasDicomMarker, readMeta, TRANSFER_SYNTAX_UID } from '#shared/dicom-data-set.ts'
import { dicomLimitError, MAX_DICOM_FILE_BYTES } from '#shared/limits.ts'

/** An even number of bytes, as DICOM wants. */
const EXPLICIT_LITTLE_ENDIAN = '1.2.840.10008.1.2.1\0'

const FIRST_ELEMENT = 132
const GROUP_LENGTH = 0x00020000

async function inflate(deflated: Uint8Array, limit: number): Promise<Uint8Array[]> {
  const stream = new Blob([deflated as Uint8Array<ArrayBuffer>]).stream().pipeThrough(new DecompressionStream('deflate-raw'))
  const chunks: Uint8Array[] = []
  let total = 0
  const reader = stream.getReader()
  for (;;) {
    const { done, value } = await reader.read()
    if (done) return chunks
    total += value.length
    if (total > limit) {
      await reader.cancel()
      throw dicomLimitError('fileTooLarge')
    }
    chunks.push(value)
  }
}

/** The file itself unless its data set is deflated. */
export async function withoutDeflation(bytes: Uint8Array, limit = MAX_DICOM_FILE_BYTES): Promise<Uint8Array> {
  if (!hasDicomMarker(bytes)) return bytes
  const { elements, position: metaEnd, transferSyntax } = readMeta(bytes, FIRST_ELEMENT)
  const syntax = elements.get(TRANSFER_SYNTAX_UID)
  if (!syntax || transferSyntax !== DEFLATED_SYNTAX) return bytes

  const deflated = bytes.subarray(metaEnd)
  const dataSet = await inflate(deflated, limit).catch((error: unknown) => {
    // A NUL that pads the stream to an even length counts as junk behind it.
    if (!(error instanceof TypeError) || deflated.at(-1) !== 0) throw error
    return inflate(deflated.subarray(0, -1), limit)
  })
  const syntaxEnd = syntax.offset + syntax.length
  const shrunkBy = syntax.length - EXPLICIT_LITTLE_ENDIAN.length
  const total = metaEnd - shrunkBy + dataSet.reduce((sum, chunk) => sum + chunk.length, 0)

  const plain = new Uint8Array(total)
  plain.set(bytes.subarray(0, syntax.offset))
  plain.set(new TextEncoder().encode(EXPLICIT_LITTLE_ENDIAN), syntax.offset)
  plain.set(bytes.subarray(syntaxEnd, metaEnd), syntaxEnd - shrunkBy)
  const view = new DataView(plain.buffer)
  view.setUint16(syntax.offset - 2, EXPLICIT_LITTLE_ENDIAN.length, true)
  const groupLength = elements.get(GROUP_LENGTH)
  if (groupLength) {
    view.setUint32(groupLength.offset, view.getUint32(groupLength.offset, true) - shrunkBy, true)
  }
  let offset = metaEnd - shrunkBy
  for (const chunk of dataSet) {
    plain.set(chunk, offset)
    offset += chunk.length
  }
  return plain
}
