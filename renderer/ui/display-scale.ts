/**
 * Calls back once the page has got another number of device pixels for each of its own, as when its window is moved to
 * another screen. Elements keep their size then, so nobody who watches that hears of it. Answers the function that ends it.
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
