/** Decides whether to show what is new. This happens once after an update that brings something new. */
import { DISCLAIMER_ACCEPTED_KEY } from '../../analytics/index.ts'
import { isMarked, mark, readStored, writeStored } from '../../ui/index.ts'

/** Names the present notice. The same notice is not shown twice. */
export const WHATS_NEW_CONTENT_ID = 'release-1.5.0'

const LAST_VERSION_KEY = 'orvelle.whatsNew.lastVersion'
const SHOWN_CONTENT_KEY = 'orvelle.whatsNew.shownContentId'
const HIDDEN_KEY = 'orvelle.whatsNew.hidden'

/** Compares two versions. A candidate counts as its release: 1.5.0-rc1 is 1.5.0. */
export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const partsOf = (version: string) => version.split('-', 1)[0]!.split('.').map((part) => Number.parseInt(part, 10) || 0)
  const [ours, theirs] = [partsOf(a), partsOf(b)]
  for (let at = 0; at < Math.max(ours.length, theirs.length); at++) {
    const difference = (ours[at] ?? 0) - (theirs[at] ?? 0)
    if (difference !== 0) return difference < 0 ? -1 : 1
  }
  return 0
}

/**
 * Answers whether to show the notice, which then counts as shown. Must be called once per start, since it also stores
 * the current version.
 */
export function takeWhatsNewDecision(currentVersion: string): boolean {
  const last = readStored(LAST_VERSION_KEY)
  if (last === undefined || !currentVersion) return false
  // A user who has accepted the notice of the first start, but has no stored version, used the program before versions
  // were stored.
  const isUpdate = last === null ? readStored(DISCLAIMER_ACCEPTED_KEY) !== null : compareVersions(currentVersion, last) === 1
  if (!writeStored(LAST_VERSION_KEY, currentVersion)) return false
  if (!isUpdate || isMarked(HIDDEN_KEY) || readStored(SHOWN_CONTENT_KEY) === WHATS_NEW_CONTENT_ID) return false
  return writeStored(SHOWN_CONTENT_KEY, WHATS_NEW_CONTENT_ID)
}

export const markWhatsNewHidden = () => mark(HIDDEN_KEY)
