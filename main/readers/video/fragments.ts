import { uint16At, uint32At } from '#shared/dicom/dicom-data-set.ts'
import { MAX_ENCAPSULATED_VIDEO_BYTES } from '#shared/settings/limits.ts'

type Fragments =
  | { readonly ok: true; readonly bytes: Uint8Array }
  | { readonly ok: false; readonly error: 'readFailed' | 'tooLarge' | 'notVideo' }

const ITEM_GROUP = 0xfffe
const ITEM = 0xe000
const SEQUENCE_END = 0xe0dd

/** Compressed pixel data comes in pieces, cut anywhere. The first item tells where frames begin, which no player needs. */
export function concatEncapsulatedFragments(bytes: Uint8Array, offset: number): Fragments {
  const fragments: Uint8Array[] = []
  let total = 0
  let position = offset
  for (let isOffsetTable = true; position + 8 <= bytes.length; isOffsetTable = false) {
    const element = uint16At(bytes, position, false) === ITEM_GROUP ? uint16At(bytes, position + 2, false) : undefined
    const length = uint32At(bytes, position + 4, false)
    const start = position + 8
    if (element === SEQUENCE_END && !isOffsetTable) return total === 0 ? { ok: false, error: 'notVideo' } : { ok: true, bytes: joined(fragments, total) }
    if (element !== ITEM) break
    // Checked before the end of the file: a length beyond all limits passes that too, and "too large" tells the user more.
    if (!isOffsetTable && length > MAX_ENCAPSULATED_VIDEO_BYTES - total) return { ok: false, error: 'tooLarge' }
    position = start + length
    if (position > bytes.length) break
    if (isOffsetTable || length === 0) continue
    fragments.push(bytes.subarray(start, position))
    total += length
  }
  return { ok: false, error: 'readFailed' }
}

function joined(fragments: readonly Uint8Array[], total: number): Uint8Array {
  if (fragments.length === 1) return fragments[0]!
  const whole = new Uint8Array(total)
  let at = 0
  for (const fragment of fragments) {
    whole.set(fragment, at)
    at += fragment.length
  }
  return whole
}
