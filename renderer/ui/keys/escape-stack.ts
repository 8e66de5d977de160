/** Escape closes one thing at a time, always the one that was opened last. Everything that Escape closes is registered here. */
import { useEffectEvent, useLayoutEffect } from 'react'

const openThings: (() => void)[] = []
let listening = false

function closeLast(event: KeyboardEvent): void {
  const close = openThings.at(-1)
  // While an input method composes text, Escape belongs to it, and so it does to a question of the host, which stands beside the body.
  if (event.key !== 'Escape' || event.isComposing || !close || !document.body.contains(event.target as Node)) return
  event.preventDefault()
  event.stopImmediatePropagation()
  if (!event.repeat) close()
}

type EscapeOptions = {
  /** For what goes on behind the things that are open, such as a load: all of these close first. */
  readonly isBehind?: boolean
}

/** Answers the function that removes the entry. */
export function pushEscape(close: () => void, { isBehind = false }: EscapeOptions = {}): () => void {
  if (!listening) window.addEventListener('keydown', closeLast, true)
  listening = true
  const entry = () => close()
  openThings.splice(isBehind ? 0 : openThings.length, 0, entry)
  return () => {
    const at = openThings.indexOf(entry)
    if (at >= 0) openThings.splice(at, 1)
  }
}

/**
 * Lets Escape close a component while it is open. Of several open components the one whose `isOpen` became true last
 * closes first.
 */
export function useEscape(isOpen: boolean, onClose: () => void, { isBehind }: EscapeOptions = {}): void {
  const close = useEffectEvent(onClose)
  useLayoutEffect(() => (isOpen ? pushEscape(() => close(), { isBehind }) : undefined), [isOpen, isBehind])
}
