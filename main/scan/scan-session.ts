/** One scan at a time for each window, with all the work that it leaves behind: header reads, prefetch. */
import { perWindow } from '../shell/window-scope.ts'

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

/** Settles with the work, but fails as soon as the signal fires, whatever the work still waits for. */
export function untilAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(signal.reason as Error)
    if (signal.aborted) onAbort()
    signal.addEventListener('abort', onAbort, { once: true })
    work.then(resolve, reject).finally(() => signal.removeEventListener('abort', onAbort))
  })
}
