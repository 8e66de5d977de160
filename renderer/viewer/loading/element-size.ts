const LONGEST_WAIT_MS = 8000

/** Waits until the element has a size, but no longer than that, since a cell may stay hidden while its series loads. */
export function waitForNonZeroSize(element: HTMLElement): Promise<void> {
  const hasSize = () => element.clientWidth > 0 && element.clientHeight > 0
  if (hasSize()) return Promise.resolve()
  return new Promise((resolve) => {
    const finish = () => {
      observer.disconnect()
      clearTimeout(timer)
      resolve()
    }
    const observer = new ResizeObserver(() => hasSize() && finish())
    const timer = setTimeout(finish, LONGEST_WAIT_MS)
    observer.observe(element)
  })
}
