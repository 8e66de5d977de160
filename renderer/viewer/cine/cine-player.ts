/**
 * Plays a stack as a clip. Images change together with the frames of the display, so that they follow each other evenly.
 * Every image is shown: on a slow machine the clip gets slower, since a slice that is left out might be the one that matters.
 */

/** Which image of a stack is on screen, counted from 0, and how many there are. */
export type StackPosition = { readonly index: number; readonly total: number }

type CineStep = { readonly index: number; readonly stop: boolean }

export function advanceCine(current: number, total: number, loop: boolean): CineStep {
  if (!Number.isFinite(total) || total <= 1) return { index: 0, stop: true }
  const last = Math.floor(total) - 1
  const index = Math.min(last, Math.max(0, Math.trunc(current)))
  if (index < last) return { index: index + 1, stop: false }
  return loop ? { index: 0, stop: false } : { index: last, stop: true }
}

export type CineStack = {
  position(): StackPosition
  /** Shows an image, and settles once it has been drawn. */
  show(index: number): Promise<unknown>
}

type CinePlayer = {
  start(fps: number, loop: boolean): void
  stop(): void
  setLoop(loop: boolean): void
}

/** Counts how smoothly a clip was played. The browser keeps it as a performance entry with the name "cine". */
export type CineTally = {
  readonly fps: number
  shown: number
  /** How many images were due before the last one had been drawn. */
  late: number
}

/** The frames of a display come a little early or late. An image is drawn with a frame if it is due within this time. */
const FRAME_JITTER_MS = 4

const nextFrame = () => new Promise<number>(requestAnimationFrame)

export function createCinePlayer(stack: CineStack, onEnded: (failure?: unknown) => void): CinePlayer {
  let loops = true
  let playing: symbol | undefined

  async function play(tally: CineTally): Promise<void> {
    const thisClip = (playing = Symbol('clip'))
    const isOver = () => playing !== thisClip
    const interval = 1000 / tally.fps
    let due = performance.now() + interval
    for (;;) {
      for (let now = performance.now(); now < due - FRAME_JITTER_MS; ) now = await nextFrame()
      if (isOver()) return
      const { index, total } = stack.position()
      const next = advanceCine(index, total, loops)
      if (next.stop) return
      await stack.show(next.index)
      tally.shown++
      if (isOver()) return
      due += interval
      // After a slow image the clip goes on at its usual pace. It does not play the next ones faster to catch up.
      const behind = performance.now() - due
      if (behind < interval) continue
      tally.late += Math.floor(behind / interval)
      due += behind
    }
  }

  const stop = () => {
    playing = undefined
  }
  return {
    start(fps, loop) {
      loops = loop
      const tally = { fps, shown: 0, late: 0 }
      const begun = performance.now()
      const clip = play(tally).finally(() => performance.measure('cine', { start: begun, detail: tally }))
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
