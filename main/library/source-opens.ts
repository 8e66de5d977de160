/** A window prepares one source at a time for its scan. That ends whatever the window was opening or scanning before. */
import { perWindow } from '../core/window-scope.ts'
import { startScanSession } from '../scan/window-scan.ts'

type Open = { readonly signal: AbortSignal; readonly answer: Promise<unknown> }

const opens = perWindow(() => new Map<string, Open>())

/** A source that is asked for twice is prepared once. The key names the kind of request and the source. */
export function openOnce<T>(key: string, prepare: (signal: AbortSignal) => Promise<T>): Promise<T> {
  const running = opens()
  const same = running.get(key)
  if (same && !same.signal.aborted) return same.answer as Promise<T>
  const signal = startScanSession()
  const answer = prepare(signal).finally(() => {
    if (running.get(key)?.signal === signal) running.delete(key)
  })
  running.set(key, { signal, answer })
  return answer
}
