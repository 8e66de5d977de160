/** Stores that the user has seen the help. */
import { mark, readStored } from '../../ui/index.ts'

const HELP_SEEN_KEY = 'orvelle.curvedMpr.helpSeen.v1'

/** If the browser stores nothing, the help counts as seen: otherwise it would open with every window. */
export function readCurvedMprHelpSeen(): boolean {
  const stored = readStored(HELP_SEEN_KEY)
  return stored === undefined || stored === '1'
}

export const markCurvedMprHelpSeen = () => mark(HELP_SEEN_KEY)
