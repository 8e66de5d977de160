import { handle } from '../core/requests.ts'
import { hasGrown, readWholeFile } from './whole-file-read.ts'

/** Every image that the pages show comes through here. */
export function registerFileReadRequests() {
  // Whoever names no object expects none in particular.
  return handle({
    'fs:readFile': (path, context) => readWholeFile(path, context?.listed ?? {}),
    'fs:hasGrown': hasGrown,
  })
}
