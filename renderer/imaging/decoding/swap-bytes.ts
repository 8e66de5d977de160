/** Reverses each group of `width` bytes in place, so that big endian becomes little endian. */
export function swapBytes<T extends Uint8Array>(bytes: T, width: number): T {
  if (width < 2) return bytes
  for (let start = 0; start + width <= bytes.length; start += width) {
    for (let low = start, high = start + width - 1; low < high; low++, high--) {
      const byte = bytes[low]!
      bytes[low] = bytes[high]!
      bytes[high] = byte
    }
  }
  return bytes
}
