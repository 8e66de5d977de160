/**
 * The toolkit cannot read a deflated data set. Here the part after the file's meta header is inflated and the
 * header rewritten to name the plain transfer syntax.
 */
import { dicomLimitError, MAX_DICOM_FILE_BYTES } from '#shared/limits.ts'

const DEFLATED_EXPLICIT_LITTLE_ENDIAN = '1.2.840.10008.1.2.1.99'
/** An even number of bytes, as DICOM wants. */
const EXPLICIT_LITTLE_ENDIAN = '1.2.840.10008.1.2.1\0'

const FIRST_ELEMENT = 132
const VRS_WITH_LONG_LENGTH = new Set(['OB', 'OD', 'OF', 'OL', 'OV', 'OW', 'SQ', 'UC', 'UN', 'UR', 'UT'])

type MetaElement = { readonly element: number; readonly start: number; readonly valueStart: number; readonly end: number }

/** The elements of group 0002, which are always explicit little endian. */
function metaElements(bytes: Uint8Array): MetaElement[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const found: MetaElement[] = []
  let start = FIRST_ELEMENT
  while (start + 8 <= bytes.length && view.getUint16(start, true) === 2) {
    const vr = String.fromCharCode(bytes[start + 4]!, bytes[start + 5]!)
    const isLong = VRS_WITH_LONG_LENGTH.has(vr)
    if (isLong && start + 12 > bytes.length) break
    const valueStart = start + (isLong ? 12 : 8)
    const end = valueStart + (isLong ? view.getUint32(start + 8, true) : view.getUint16(start + 6, true))
    if (end > bytes.length) break
    found.push({ element: view.getUint16(start + 2, true), start, valueStart, end })
    start = end
  }
  return found
}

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
  if (bytes.length < FIRST_ELEMENT || String.fromCharCode(...bytes.subarray(128, 132)) !== 'DICM') return bytes
  const elements = metaElements(bytes)
  const syntax = elements.find(({ element }) => element === 0x10)
  if (!syntax) return bytes
  const uid = new TextDecoder().decode(bytes.subarray(syntax.valueStart, syntax.end)).replace(/[\0 ]+$/, '')
  if (uid !== DEFLATED_EXPLICIT_LITTLE_ENDIAN) return bytes

  const metaEnd = elements.at(-1)!.end
  const deflated = bytes.subarray(metaEnd)
  const dataSet = await inflate(deflated, limit).catch((error: unknown) => {
    // A NUL that pads the stream to an even length counts as junk behind it.
    if (!(error instanceof TypeError) || deflated.at(-1) !== 0) throw error
    return inflate(deflated.subarray(0, -1), limit)
  })
  const shrunkBy = syntax.end - syntax.valueStart - EXPLICIT_LITTLE_ENDIAN.length
  const total = metaEnd - shrunkBy + dataSet.reduce((sum, chunk) => sum + chunk.length, 0)

  const plain = new Uint8Array(total)
  plain.set(bytes.subarray(0, syntax.valueStart))
  plain.set(new TextEncoder().encode(EXPLICIT_LITTLE_ENDIAN), syntax.valueStart)
  plain.set(bytes.subarray(syntax.end, metaEnd), syntax.end - shrunkBy)
  const view = new DataView(plain.buffer)
  view.setUint16(syntax.start + 6, EXPLICIT_LITTLE_ENDIAN.length, true)
  const groupLength = elements.find(({ element }) => element === 0)
  if (groupLength) {
    view.setUint32(groupLength.valueStart, view.getUint32(groupLength.valueStart, true) - shrunkBy, true)
  }
  let offset = metaEnd - shrunkBy
  for (const chunk of dataSet) {
    plain.set(chunk, offset)
    offset += chunk.length
  }
  return plain
}
