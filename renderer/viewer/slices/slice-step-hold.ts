/** Repeats a step while a button or a key is held, after a first pause, until there is no further slice. */

/** A slow press of a finger lasts 0.4 s. */
const FIRST_REPEAT_MS = 500
const REPEAT_MS = 50

type SliceStepHold = {
  /** `step` answers false if there was no further slice. */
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
  // Each step starts the timer for the next, so that steps do not pile up when one takes long.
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
