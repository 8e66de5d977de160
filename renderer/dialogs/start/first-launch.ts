import { readStored } from '../../ui/index.ts'

/** Any text stored under this key means that the user has accepted. */
export const DISCLAIMER_ACCEPTED_KEY = 'orvelle.disclaimerAccepted'

/** False where the browser denies access to its storage: the user would have to accept at every start. */
export function isFirstLaunch(): boolean {
  const accepted = readStored(DISCLAIMER_ACCEPTED_KEY)
  return accepted !== undefined && !accepted
}
