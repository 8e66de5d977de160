/** A page that is out of sight is never painted, so this is the longest wait. */
const LIMIT_MS = 100

/** Settles once the browser has painted what is on the page now. */
export function untilPainted(): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, LIMIT_MS)
    requestAnimationFrame(() => setTimeout(resolve))
  })
}
