import { assertPathAllowedForRead } from '../access/read-allowlist.ts'
import { handle } from '../core/requests.ts'
import { readWholeFile } from './whole-file-read.ts'

/** Every image that the pages show comes through here. */
export function registerFileReadRequests(): void {
  handle('fs:readFile', async (path) => {
    await assertPathAllowedForRead(path)
    return readWholeFile(path)
  })
}
