/** A page that cannot be seen paints nothing. */
const LIMIT_MS = 100

/** Settles once the browser has painted what is on the page now. */
export function untilPainted(): Promise<void> {
  return new Promise((resolve) => {
    setTimeout(resolve, LIMIT_MS)
    requestAnimationFrame(() => setTimeout(resolve))
  })
}
