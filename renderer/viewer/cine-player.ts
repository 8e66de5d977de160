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
  position(): StackPosition
  /** Settles once the image has been drawn. */
  show(index: number): Promise<unknown>
}

export type CinePlayer = {
  start(fps: number, loop: boolean): void
  stop(): void
  setLoop(loop: boolean): void
}

/** A display frame comes a little early or late; an image due within this time belongs to it. */
const FRAME_JITTER_MS = 4

const nextFrame = () => new Promise<number>(requestAnimationFrame)

export function createCinePlayer(stack: CineStack, onEnded: (failure?: unknown) => void): CinePlayer {
  let loops = true
  let playing: symbol | undefined

  async function play(fps: number): Promise<void> {
    const thisClip = (playing = Symbol('clip'))
    const isOver = () => playing !== thisClip
    const interval = 1000 / fps
    let due = performance.now() + interval
    for (;;) {
      for (let now = performance.now(); now < due - FRAME_JITTER_MS; ) now = await nextFrame()
      if (isOver()) return
      const { index, total } = stack.position()
      const next = advanceCine(index, total, loops)
      if (next.stop) return
      await stack.show(next.index)
      if (isOver()) return
      due += interval
      // What cannot be caught up is let go: no burst of images follows a slow one.
      const behind = performance.now() - due
      if (behind >= interval) due += behind
    }
  }

  const stop = () => {
    playing = undefined
  }
  return {
    start(fps, loop) {
      loops = loop
      const clip = play(fps)
      const mine = playing
      const end = (failure?: unknown) => {
        if (playing !== mine) return
        stop()
        onEnded(failure)
      }
      clip.then(() => end(), end)
    },
    stop,
    setLoop(loop) {
      loops = loop
    },
  }
}
