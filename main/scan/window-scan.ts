/** One scan at a time for each window, with all the work that it leaves behind: header reads, prefetch. */
import { perWindow } from '../core/window-scope.ts'

/** The refusal by which a page knows that its scan was cancelled. */
const SCAN_CANCELLED = 'SCAN_CANCELLED'

type Session = {
  current?: AbortController
  /** How many scans were asked for, and which of them is the first that may still begin. */
  asked: number
  next: number
}

const session = perWindow<Session>(() => ({ asked: 0, next: 0 }), abortScan)

function abortScan({ current }: Session): void {
  current?.abort(new Error(SCAN_CANCELLED))
}

/** A scan is asked for; its path is yet to be checked, which may take long. Answers its number. */
export const noteScanAsked = (): number => ++session().asked

/** Another one has begun meanwhile, or the user has cancelled. */
export const isScanOvertaken = (asked: number): boolean => asked < session().next

/** Ends whatever the window's last scan still does. */
export function startScanSession(asked = noteScanAsked()): AbortSignal {
  if (isScanOvertaken(asked)) throw new Error(SCAN_CANCELLED)
  const own = session()
  abortScan(own)
  const controller = new AbortController()
  own.next = asked
  own.current = controller
  return controller.signal
}

export function cancelActiveScan(): void {
  const own = session()
  own.next = own.asked + 1
  abortScan(own)
}
