/** A button that is held steps once, waits, and then steps evenly until it is let go or nothing moves any more. */

const FIRST_REPEAT_MS = 300
const REPEAT_MS = 50

type SliceStepHold = {
  /** `step` answers whether it moved. */
  start(step: () => boolean): void
  stop(): void
}

export function createSliceStepHold(firstRepeatMs = FIRST_REPEAT_MS, repeatMs = REPEAT_MS): SliceStepHold {
  let timer: ReturnType<typeof setTimeout> | undefined
  let running: (() => boolean) | undefined

  const stop = () => {
    running = undefined
    clearTimeout(timer)
  }
  // One timer after another: a slow step delays the next one instead of piling up behind it.
  const run = (step: () => boolean, pause: number) => {
    if (!step()) stop()
    if (running === step) timer = setTimeout(run, pause, step, repeatMs)
  }
  return {
    start(step) {
      stop()
      running = step
      run(step, firstRepeatMs)
    },
    stop,
  }
}
