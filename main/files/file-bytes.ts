import { assertDicomFileSizeOk } from '#shared/settings/limits.ts'
import { openFile } from '../../workers/header-parse/open-file.ts'

/** The whole file; fails for one that is larger than any image may be. */
export async function readFileBytes(filePath: string): Promise<Uint8Array> {
  const { file, size } = await openFile(filePath)
  try {
    assertDicomFileSizeOk(size)
    // Every byte is written before anybody sees it; filling a large image with zeros first takes as long as reading it.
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
