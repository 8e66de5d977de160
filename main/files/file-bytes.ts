import { assertDicomFileSizeOk } from '#shared/settings/limits.ts'
import { openFile } from '../../workers/header-parse/open-file.ts'

/** The whole file; fails for one that is larger than any image may be. */
export async function readFileBytes(filePath: string): Promise<Uint8Array> {
  const { file, size } = await openFile(filePath)
  try {
    assertDicomFileSizeOk(size)
    // Memory that is not cleared first saves as much time as the reading takes. Only bytes that have been read are answered.
    const bytes = new Uint8Array(Buffer.allocUnsafeSlow(size).buffer)
    let length = 0
    while (length < size) {
      const { bytesRead } = await file.read(bytes, length, size - length, length)
      if (bytesRead === 0) break
      length += bytesRead
    }
    return bytes.subarray(0, length)
  } finally {
    await file.close()
  }
}
