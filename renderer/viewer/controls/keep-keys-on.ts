import type { MouseEvent } from 'react'

/**
 * For a group of buttons on the image: a press leaves the keyboard with the image, so that Space plays and the arrows
 * scroll whatever was pressed last.
 */
export const keepKeysOn = (image: HTMLElement | null) => (event: MouseEvent) => {
  // A panel that one of the buttons has opened, with fields to type in.
  if (!event.currentTarget.contains(event.target as Node)) return
  event.preventDefault()
  image?.focus({ preventScroll: true })
}
