/**
 * Calls back when the number of device pixels for each px of the page has changed, as when a window is moved to another
 * screen. Elements keep their size in px then, so an observer of their sizes does not notice. Answers the function that
 * ends this.
 */
export function followDisplayScale(onChange: () => void): () => void {
  const end = new AbortController()
  const followNext = () =>
    matchMedia(`(resolution: ${window.devicePixelRatio}dppx)`).addEventListener('change', () => {
      followNext()
      onChange()
    }, { once: true, signal: end.signal })
  followNext()
  return () => end.abort()
}
