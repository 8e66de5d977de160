import { endAll } from '../../ui/index.ts'

/**
 * Calls the function when files that could not be read may be whole and in place by now: their disc or drive is back, or the user
 * returns from another window, where he may have been copying them. Answers the function that ends this.
 */
export function whenFilesMayBeBack(tryAgain: () => void): () => void {
  const end = new AbortController()
  addEventListener('focus', tryAgain, { signal: end.signal })
  return endAll([() => end.abort(), vexa.onSourceChanged((change) => change === 'back' && tryAgain())])
}
