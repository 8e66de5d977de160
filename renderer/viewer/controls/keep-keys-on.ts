import type { MouseEvent } from 'react'

/**
 * Handles mouse presses on a group of buttons so that the image keeps the keyboard focus. The space bar then plays and the
 * arrows scroll, whichever button was pressed last.
 */
export const keepKeysOn = (image: HTMLElement | null) => (event: MouseEvent) => {
  // React also reports presses in panels that the buttons have opened. These have fields that need the focus.
  if (!event.currentTarget.contains(event.target as Node)) return
  event.preventDefault()
  image?.focus({ preventScroll: true })
}
