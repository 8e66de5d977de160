import { followDisplayScale } from './display-scale.ts'

/** Calls back when one of them has got another size, or another number of device pixels. Answers the function that ends it. */
export function followSizes(elements: readonly Element[], onChange: () => void): () => void {
  const observer = new ResizeObserver(onChange)
  for (const element of elements) observer.observe(element)
  const unfollow = followDisplayScale(onChange)
  return () => {
    unfollow()
    observer.disconnect()
  }
}
