import { readWholeFile } from '../scan/whole-file-read.ts'
import { assertPathAllowedForRead } from './read-allowlist.ts'
import { handle } from './requests.ts'

/** Every image that the pages show comes through here. */
export function registerFileReadRequests(): void {
  handle('fs:readFile', async (path) => {
    await assertPathAllowedForRead(path)
    return readWholeFile(path)
  })
}
