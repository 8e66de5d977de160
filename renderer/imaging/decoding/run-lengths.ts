/**
 * Unpacks RLE. Each byte of a pixel has a segment of its own, in which runs are packed. The high byte of a sample comes
 * first.
 */
import { UnreadableImageError } from './unreadable-image.ts'

type Shape = { readonly pixels: number; readonly columns: number; readonly samples: number; readonly bytesPerSample: number }

/** Writes the bytes of a segment at every `step`-th position and answers how many there were. */
function unpackSegment(segment: Uint8Array, bytes: Uint8Array, first: number, step: number): number {
  let to = first
  for (let at = 0; at < segment.length && to < bytes.length; ) {
    const head = segment[at++]!
    // The standard gives the byte 128 no meaning.
    if (head === 128) continue
    const isRun = head > 128
    for (let left = isRun ? 257 - head : head + 1; left > 0 && to < bytes.length && at < segment.length; left--, to += step) {
      bytes[to] = segment[at]!
      if (!isRun) at++
    }
    if (isRun) at++
  }
  return (to - first) / step
}

/** Some writers lose pixels of the last row, so these may be missing. */
export function unpackRunLengths(packed: Uint8Array, { pixels, columns, samples, bytesPerSample }: Shape): Uint8Array<ArrayBuffer> {
  const header = new DataView(packed.buffer, packed.byteOffset, packed.length)
  const step = samples * bytesPerSample
  const segments = header.getUint32(0, true)
  if (segments !== step) throw new UnreadableImageError('damaged', `${segments} bytes in pixels of ${step}`)
  const starts = Array.from({ length: step }, (_, segment) => header.getUint32((segment + 1) * 4, true))
  const bytes = new Uint8Array(pixels * step)
  for (const [segment, start] of starts.entries()) {
    const first = segment + bytesPerSample - 1 - 2 * (segment % bytesPerSample)
    const count = unpackSegment(packed.subarray(start, starts[segment + 1]), bytes, first, step)
    if (count < pixels - columns) throw new UnreadableImageError('damaged', `${count} of ${pixels} pixels`)
  }
  return bytes
}
