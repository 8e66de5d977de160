/** Escape closes one thing at a time: whatever was opened last. Everything that Escape closes goes through here. */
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

/** Returns the function that takes the entry off again. */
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

/** For a component that can be open; the thing opened last is the one whose `isOpen` became true last. */
export function useEscape(isOpen: boolean, onClose: () => void): void {
  const close = useEffectEvent(onClose)
  useLayoutEffect(() => (isOpen ? pushEscape(() => close()) : undefined), [isOpen])
}
