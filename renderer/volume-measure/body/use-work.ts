import { useEffect, useEffectEvent, useState } from 'react'

/** Runs asynchronous work for an input. A new input, or the end of the component, aborts the work on the one before. */
export function useWork<Input extends object, Result>(
  input: Input | undefined,
  work: (input: Input, signal: AbortSignal) => Promise<Result>,
  onFailure: (error: unknown) => void,
): { readonly result?: Result; readonly isWorking: boolean; readonly hasFailed?: boolean } {
  const [done, setDone] = useState<{ readonly input: Input; readonly result?: Result; readonly hasFailed: boolean }>()
  const begin = useEffectEvent(work)
  const fail = useEffectEvent(onFailure)
  useEffect(() => {
    if (!input) return undefined
    const end = new AbortController()
    void begin(input, end.signal).then(
      (result) => end.signal.aborted || setDone({ input, result, hasFailed: false }),
      (error: unknown) => {
        if (end.signal.aborted) return
        setDone({ input, hasFailed: true })
        fail(error)
      },
    )
    return () => end.abort()
  }, [input])
  return done && done.input === input ? { result: done.result, isWorking: false, hasFailed: done.hasFailed } : { isWorking: input !== undefined }
}
