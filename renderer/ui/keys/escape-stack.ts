/** Escape closes one thing at a time: whatever was opened last. Everything that Escape closes goes through here. */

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
