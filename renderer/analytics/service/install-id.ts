/** Identifies this installation by a random number in place of a name. All its windows share the number. */
const INSTALL_ID_KEY = 'orvelle.analyticsInstallId'
const INSTALL_FRESH_KEY = 'orvelle.analyticsInstallFresh'

export function getOrCreateInstallId(): string {
  try {
    const known = localStorage.getItem(INSTALL_ID_KEY)
    if (known) return known
    const id = crypto.randomUUID()
    localStorage.setItem(INSTALL_ID_KEY, id)
    localStorage.setItem(INSTALL_FRESH_KEY, '1')
    return id
  } catch {
    return 'anonymous'
  }
}

/** Answers true once for each new installation. */
export function consumeFreshInstall(): boolean {
  try {
    const isFresh = localStorage.getItem(INSTALL_FRESH_KEY) === '1'
    localStorage.removeItem(INSTALL_FRESH_KEY)
    return isFresh
  } catch {
    return false
  }
}

/** From the next start on, nothing connects this installation with what it has sent before. */
export function resetInstallId(): void {
  try {
    localStorage.removeItem(INSTALL_ID_KEY)
    localStorage.removeItem(INSTALL_FRESH_KEY)
  } catch {
    // A browser that lets nothing be stored has no number to remove.
  }
}
