/**
 * Work whose result several callers share. Whoever asks for the same thing gets the same result, which ends when the last of them
 * releases it.
 */
type Listener<T> = (done: number, total: number, early?: T) => void

type Asker<T> = {
  readonly signal?: AbortSignal
  /** Also receives a result that can be viewed but is not complete. */
  readonly onProgress?: Listener<T>
}

export type Work<T> = (signal: AbortSignal, onProgress: Listener<T>) => Promise<T>

type Held<T> = {
  readonly result: T
  /** Call once the result is no longer needed. A second call changes nothing. */
  release(): void
}

type Entry<T> = { readonly result: Promise<T>; readonly listeners: Set<Listener<T>>; readonly abort: AbortController; holders: number }

/** Rejects with the signal's reason. Without a signal it never settles. */
const abortOf = (signal: AbortSignal | undefined) =>
  new Promise<never>((_, reject) => {
    if (signal?.aborted) reject(signal.reason)
    signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
  })

export function createSharedWork<T>(end: (result: T) => void) {
  const entries = new Map<string, Entry<T>>()

  function start(name: string, work: Work<T>): Entry<T> {
    const listeners = new Set<Listener<T>>()
    const abort = new AbortController()
    const result = work(abort.signal, (...told) => listeners.forEach((listener) => listener(...told)))
    const entry: Entry<T> = { result, listeners, abort, holders: 0 }
    entries.set(name, entry)
    entry.result.catch(() => forget(name, entry))
    return entry
  }

  function forget(name: string, entry: Entry<T>): void {
    if (entries.get(name) === entry) entries.delete(name)
  }

  function letGo(name: string, entry: Entry<T>): void {
    if (--entry.holders > 0) return
    forget(name, entry)
    entry.abort.abort()
    entry.result.then(end, () => {})
  }

  return async function hold(name: string, work: Work<T>, { signal, onProgress }: Asker<T>): Promise<Held<T>> {
    const entry = entries.get(name) ?? start(name, work)
    entry.holders++
    if (onProgress) entry.listeners.add(onProgress)
    let isHeld = true
    const release = () => {
      if (isHeld) letGo(name, entry)
      isHeld = false
    }
    try {
      return { result: await Promise.race([entry.result, abortOf(signal)]), release }
    } catch (error) {
      release()
      throw error
    } finally {
      if (onProgress) entry.listeners.delete(onProgress)
    }
  }
}
