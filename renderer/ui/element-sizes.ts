import { followDisplayScale } from './display-scale.ts'

/** Calls back when one of the elements has changed its size, in px or in device pixels. Answers the function that ends this. */
export function followSizes(elements: readonly Element[], onChange: () => void): () => void {
  const observer = new ResizeObserver(onChange)
  for (const element of elements) observer.observe(element)
  const unfollow = followDisplayScale(onChange)
  return () => {
    unfollow()
    observer.disconnect()
  }
}
