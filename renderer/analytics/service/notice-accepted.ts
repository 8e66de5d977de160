/** Holds the statistics back until the user has accepted the notice of the first start, which tells of them. */
import { readStored } from '../../ui/index.ts'

/** Any text stored under this key means that the user has accepted. */
export const DISCLAIMER_ACCEPTED_KEY = 'orvelle.disclaimerAccepted'

export const isNoticeAccepted = (): boolean => Boolean(readStored(DISCLAIMER_ACCEPTED_KEY))

let settle: () => void
export const noticeAccepted = new Promise<void>((resolve) => (settle = resolve))

/** Call when the user may have accepted, in this window or another. */
export function checkAcceptance(): void {
  if (isNoticeAccepted()) settle()
}
checkAcceptance()
