import { STRETCH_MS, type Steps } from '#shared/steps.ts'

/**
 * Does one piece of long work at a time, in short stretches. Between these the page can react to its user. Work that needs
 * only one stretch is done before `begin` returns.
 */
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
    /** Does the rest of the work at once. */
    finish: () => goOn?.(Infinity),
    /** Gives the work up. */
    drop(): void {
      clearTimeout(timer)
      goOn = undefined
    },
  }
}
