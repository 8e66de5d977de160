import { STRETCH_MS, type Steps } from '#shared/steps.ts'

/** Does one long work at a time, in stretches between which the page answers its user. What takes no longer than one is done at once. */
export function createStretches() {
  let goOn: ((ms: number) => void) | undefined
  let timer: ReturnType<typeof setTimeout> | undefined
  return {
    isUnderWay: () => goOn !== undefined,
    begin<Found>(steps: Steps<Found>, onFound: (found: Found) => void): void {
      const stretch = (ms: number): void => {
        clearTimeout(timer)
        goOn = undefined
        const end = performance.now() + ms
        for (;;) {
          const { done, value } = steps.next()
          if (done) return onFound(value)
          if (performance.now() > end) break
        }
        goOn = stretch
        timer = setTimeout(stretch, 0, STRETCH_MS)
      }
      stretch(STRETCH_MS)
    },
    /** Without pauses. */
    finish: () => goOn?.(Infinity),
    drop(): void {
      clearTimeout(timer)
      goOn = undefined
    },
  }
}
