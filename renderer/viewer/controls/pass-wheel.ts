import type { WheelEvent } from 'react'

/**
 * Lets the wheel scroll the image even while the pointer is on a small control. Panels, and a tool strip that can scroll, use
 * the wheel themselves.
 */
export function passWheel({ target, currentTarget, nativeEvent }: WheelEvent<HTMLElement>, image: HTMLElement): void {
  const over = target as Element
  // React also reports the wheel over menus that the cell has opened elsewhere in the page.
  if (!currentTarget.contains(over) || image.contains(over) || over.closest('[role="dialog"]')) return
  const strip = over.closest('[role="toolbar"]')
  if (strip && strip.scrollHeight > strip.clientHeight) return
  image.dispatchEvent(new WheelEvent(nativeEvent.type, nativeEvent))
}
