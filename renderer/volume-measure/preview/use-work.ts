import { useEffect, useEffectEvent, useState } from 'react'

/** Long work on one input after the other; a new input, or the end of the component, ends the work before. */
export function useWork<Input extends object, Result>(
  input: Input | undefined,
  work: (input: Input, signal: AbortSignal) => Promise<Result>,
  onFailure: (error: unknown) => void,
): { readonly result?: Result; readonly isWorking: boolean } {
  const [done, setDone] = useState<{ readonly input: Input; readonly result?: Result }>()
  const begin = useEffectEvent(work)
  const fail = useEffectEvent(onFailure)
  useEffect(() => {
    if (!input) return undefined
    const end = new AbortController()
    void begin(input, end.signal).then(
      (result) => end.signal.aborted || setDone({ input, result }),
      (error: unknown) => {
        if (end.signal.aborted) return
        setDone({ input })
        fail(error)
      },
    )
    return () => end.abort()
  }, [input])
  return done && done.input === input ? { result: done.result, isWorking: false } : { isWorking: input !== undefined }
}
