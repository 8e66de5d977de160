import { DISCLAIMER_ACCEPTED_KEY } from '../../analytics/index.ts'
import { readStored } from '../../ui/index.ts'

/** False where the browser denies access to its storage: the user would have to accept at every start. */
export function isFirstLaunch(): boolean {
  const accepted = readStored(DISCLAIMER_ACCEPTED_KEY)
  return accepted !== undefined && !accepted
}
