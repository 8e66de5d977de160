import type { WheelEvent } from 'react'

/** Over the small controls that lie on the image, the wheel is the image's as well. Panels and a strip that scrolls keep it. */
export function passWheel({ target, currentTarget, nativeEvent }: WheelEvent<HTMLElement>, image: HTMLElement): void {
  const over = target as Element
  // What the cell has opened elsewhere in the page is heard here too.
  if (!currentTarget.contains(over) || image.contains(over) || over.closest('[role="dialog"]')) return
  const strip = over.closest('[role="toolbar"]')
  if (strip && strip.scrollHeight > strip.clientHeight) return
  image.dispatchEvent(new WheelEvent(nativeEvent.type, nativeEvent))
}
