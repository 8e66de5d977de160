/** One scan at a time for each window, with all the work that it leaves behind: header reads, prefetch. */
import { perWindow } from '../core/window-scope.ts'

/** The refusal by which a page knows that its scan was cancelled. */
const SCAN_CANCELLED = 'SCAN_CANCELLED'

const session = perWindow<{ current?: AbortController }>(
  () => ({}),
  ({ current }) => current?.abort(new Error(SCAN_CANCELLED)),
)

/** Ends whatever the window's last scan still does. */
export function startScanSession(): AbortSignal {
  cancelActiveScan()
  const controller = new AbortController()
  session().current = controller
  return controller.signal
}

export function cancelActiveScan(): void {
  session().current?.abort(new Error(SCAN_CANCELLED))
}
