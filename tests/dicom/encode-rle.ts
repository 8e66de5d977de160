/** One frame in the standard's run-length encoding: a segment for each byte of each sample, the high byte first. */
export function encodeRleFrame(frame: Buffer, planes: number): Buffer {
  const segments = Array.from({ length: planes }, (_, plane) => {
    // Samples of two bytes are little endian, their segments are not.
    const bytesPerSample = planes === 2 || planes === 6 ? 2 : 1
    const offset = Math.floor(plane / bytesPerSample) * bytesPerSample + (bytesPerSample - 1 - (plane % bytesPerSample))
    return encodeRuns(frame.filter((_, index) => index % planes === offset))
  })
  const header = Buffer.alloc(64)
  header.writeUInt32LE(planes)
  let position = header.length
  for (const [index, segment] of segments.entries()) {
    header.writeUInt32LE(position, 4 + index * 4)
    position += segment.length
  }
  return Buffer.concat([header, ...segments])
}

function encodeRuns(bytes: Uint8Array): Buffer {
  const encoded: number[] = []
  let at = 0
  while (at < bytes.length) {
    let end = at + 1
    while (end < bytes.length && end - at < 128 && bytes[end] === bytes[at]) end++
    if (end - at > 1) encoded.push(257 - (end - at), bytes[at] as number)
    else {
      while (end < bytes.length && end - at < 128 && bytes[end] !== bytes[end - 1]) end++
      encoded.push(end - at - 1, ...bytes.subarray(at, end))
    }
    at = end
  }
  if (encoded.length % 2 === 1) encoded.push(0x80)
  return Buffer.from(encoded)
}
