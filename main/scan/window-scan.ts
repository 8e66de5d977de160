/** Each window has one scan at a time. Its signal also ends what goes on after the scan: reading headers and images ahead. */
import { perWindow } from '../core/window-scope.ts'

/** By this message a page knows that its scan was cancelled. */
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

/** Call when a page asks for a scan, before its path is checked, which may take long. Answers the number of the scan. */
export const noteScanAsked = (): number => ++session().asked

/** Whether a later scan has begun since, or the user has cancelled. */
export const isScanOvertaken = (asked: number): boolean => asked < session().next

/** Ends the window's last scan. */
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
