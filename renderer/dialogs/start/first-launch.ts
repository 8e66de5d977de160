import { readStored } from '../../ui/index.ts'

/** Accepted once and for all with any text in it. */
export const DISCLAIMER_ACCEPTED_KEY = 'orvelle.disclaimerAccepted'

/** Where it cannot be told, the user would have to accept at every start. */
export function isFirstLaunch(): boolean {
  const accepted = readStored(DISCLAIMER_ACCEPTED_KEY)
  return accepted !== undefined && !accepted
}
