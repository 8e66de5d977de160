import { handle } from '../core/requests.ts'
import { readWholeFile } from './whole-file-read.ts'

/** Every image that the pages show comes through here. */
export function registerFileReadRequests(): void {
  handle('fs:readFile', (path) => readWholeFile(path))
}
