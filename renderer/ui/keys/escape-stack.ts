/** Escape closes one thing at a time, always the one that was opened last. Everything that Escape closes is registered here. */
import { useEffectEvent, useLayoutEffect } from 'react'

const openThings: (() => void)[] = []
let listening = false

function closeLast(event: KeyboardEvent): void {
  const close = openThings.at(-1)
  // While an input method composes text, Escape belongs to it.
  if (event.key !== 'Escape' || event.isComposing || !close) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (!event.repeat) close()
}

/** Answers the function that removes the entry. */
export function pushEscape(close: () => void): () => void {
  if (!listening) window.addEventListener('keydown', closeLast, true)
  listening = true
  const entry = () => close()
  openThings.push(entry)
  return () => {
    const at = openThings.indexOf(entry)
    if (at >= 0) openThings.splice(at, 1)
  }
}

/**
 * Lets Escape close a component while it is open. Of several open components the one whose `isOpen` became true last
 * closes first.
 */
export function useEscape(isOpen: boolean, onClose: () => void): void {
  const close = useEffectEvent(onClose)
  useLayoutEffect(() => (isOpen ? pushEscape(() => close()) : undefined), [isOpen])
}
