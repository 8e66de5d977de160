/**
 * For work that is done elsewhere, by somebody who may be lost without a word: a decoder whose script never arrived, or
 * one that a damaged image has caught for ever. Whoever waits long asks a second time, and takes the first answer.
 */

/** Longer than images take, also large ones on a busy machine. */
const ASK_AGAIN_MS = 5000
const GIVE_UP_MS = 30_000

export async function firstAnswer<T>(ask: () => Promise<T>): Promise<T> {
  const timers: ReturnType<typeof setTimeout>[] = []
  try {
    return await new Promise<T>((resolve, reject) => {
      // Its failure means nothing: by then the first one may have taken away what it needs.
      timers.push(setTimeout(() => void ask().then(resolve, () => {}), ASK_AGAIN_MS))
      timers.push(setTimeout(() => reject(new Error('No answer in time')), GIVE_UP_MS))
      ask().then(resolve, reject)
    })
  } finally {
    timers.forEach(clearTimeout)
  }
}
