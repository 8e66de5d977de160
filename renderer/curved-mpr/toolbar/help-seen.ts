/** Whether the user has read how it works. */
import { mark, readStored } from '../../ui/index.ts'

const HELP_SEEN_KEY = 'orvelle.curvedMpr.helpSeen.v1'

/** Who cannot remember it does not ask again and again. */
export function readCurvedMprHelpSeen(): boolean {
  const stored = readStored(HELP_SEEN_KEY)
  return stored === undefined || stored === '1'
}

export const markCurvedMprHelpSeen = () => mark(HELP_SEEN_KEY)
