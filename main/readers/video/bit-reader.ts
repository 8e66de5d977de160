/** Reads the heads of H.264 units bit by bit. Behind their end everything is zero. */
type BitReader = {
  bits(count: number): number
  /** A number whose length grows with its value. */
  golomb(): number
}

export function bitReader(unit: Uint8Array): BitReader {
  const bytes = withoutGuards(unit)
  let position = 0
  const bits = (count: number) => {
    let value = 0
    for (let left = count; left > 0; left--, position++) value = value * 2 + (((bytes[position >> 3] ?? 0) >> (7 - (position & 7))) & 1)
    return value
  }
  return {
    bits,
    golomb() {
      let zeros = 0
      while (zeros < 32 && bits(1) === 0) zeros++
      return 2 ** zeros - 1 + bits(zeros)
    },
  }
}

/** H.264 writes an extra 3 after two zeros, so that nothing inside a unit reads like the beginning of the next one. */
function withoutGuards(unit: Uint8Array): number[] {
  const bytes: number[] = []
  let zeros = 0
  for (const byte of unit) {
    if (zeros < 2 || byte !== 3) bytes.push(byte)
    zeros = byte === 0 ? zeros + 1 : 0
  }
  return bytes
}
