/** Whether the user has read how it works. */
const HELP_SEEN_KEY = 'orvelle.curvedMpr.helpSeen.v1'

/** Who cannot remember it does not ask again and again. */
export function readCurvedMprHelpSeen(): boolean {
  try {
    return localStorage.getItem(HELP_SEEN_KEY) === '1'
  } catch {
    return true
  }
}

export function markCurvedMprHelpSeen(): void {
  try {
    localStorage.setItem(HELP_SEEN_KEY, '1')
  } catch {
    // It then opens by itself once more.
  }
}
