/**
 * Plays a stack as a clip. It keeps time by the display's own frames, so that 15 or 30 images a second fall on evenly
 * spaced ones. Every image is shown: where the machine is too slow, the clip slows down rather than hide a slice.
 */

/** 0-based. */
export type StackPosition = { readonly index: number; readonly total: number }

export type CineStep = { readonly index: number; readonly stop: boolean }

export function advanceCine(current: number, total: number, loop: boolean): CineStep {
  if (!Number.isFinite(total) || total <= 1) return { index: 0, stop: true }
  const last = Math.floor(total) - 1
  const index = Math.min(last, Math.max(0, Math.trunc(current)))
  if (index < last) return { index: index + 1, stop: false }
  return loop ? { index: 0, stop: false } : { index: last, stop: true }
}

export type CineStack = {
  position(): StackPosition | undefined
  /** Settles once the image is on screen. */
  show(index: number): Promise<unknown>
}

export type CinePlayer = {
  start(fps: number, loop: boolean): void
  stop(): void
  setLoop(loop: boolean): void
  /** Images that came later than the rate asked, since the last start. */
  lateImages(): number
}

/** A display frame comes a little early or late; an image due within this time belongs to it. */
const FRAME_JITTER_MS = 4

export function createCinePlayer(stack: CineStack, onEnded: (failure?: unknown) => void): CinePlayer {
  let frame: number | undefined
  let interval = 0
  let loops = true
  let due = 0
  let late = 0
  let showing = false
  let run = 0

  const stop = () => {
    run++
    showing = false
    if (frame !== undefined) cancelAnimationFrame(frame)
    frame = undefined
  }
  const end = (failure?: unknown) => {
    stop()
    onEnded(failure)
  }

  const tick = (now: number) => {
    frame = requestAnimationFrame(tick)
    if (showing || now < due - FRAME_JITTER_MS) return
    const position = stack.position()
    if (!position) return end(new Error('The stack is gone'))
    const next = advanceCine(position.index, position.total, loops)
    if (next.stop) return end()

    due += interval
    if (due < now - FRAME_JITTER_MS) {
      late++
      due = now + interval
    }
    const thisRun = run
    showing = true
    stack.show(next.index).then(
      () => {
        if (run === thisRun) showing = false
      },
      (failure: unknown) => {
        if (run === thisRun) end(failure)
      },
    )
  }

  return {
    start(fps, loop) {
      stop()
      interval = 1000 / fps
      loops = loop
      late = 0
      due = performance.now() + interval
      frame = requestAnimationFrame(tick)
    },
    stop,
    setLoop(loop) {
      loops = loop
    },
    lateImages: () => late,
  }
}
