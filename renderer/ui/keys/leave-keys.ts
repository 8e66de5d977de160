/** Where a press takes the keys all the same: lists need them for a choice among their entries, and nothing beneath a dialog may have them. */
const KEEPERS = '[role="tree"], [role="listbox"], [role="menu"], [role="combobox"], select, dialog'
const BUTTONS = 'button, summary, [role="button"], [role="radio"], input[type="checkbox"]'

/** The element of a cell that scrolls, plays or turns its pages with the keys. An empty cell has none. */
const IMAGE = '[data-takes-keys][tabindex]'

/**
 * Whoever presses a button or a row with the mouse goes on with the image: the arrows turn its slices and the space bar plays, whatever was
 * pressed last. What is reached with the Tab key keeps the keys, and so do lists, text fields and sliders until the image is pressed.
 * `cellBeside` finds the cell that gets the keys.
 */
export function leaveKeys(cellBeside: (pressed: Element) => HTMLElement | null): () => void {
  const hear = (event: MouseEvent) => {
    const pressed = event.target as Element
    // Screen readers press without a count, and stay where they are.
    if (event.detail === 0 || pressed.closest(KEEPERS) || !pressed.closest(BUTTONS)) return
    const cell = cellBeside(pressed)
    if (!cell) return
    event.preventDefault()
    // A popup, which stands outside the root element, would close if the focus left its text field.
    if (pressed.closest('#root')) (cell.querySelector<HTMLElement>(IMAGE) ?? cell).focus({ preventScroll: true })
  }
  // The tools prevent the default of a press on the image, and with it the browser's own focus.
  const hearImage = ({ target }: PointerEvent) => (target as Element).closest<HTMLElement>(IMAGE)?.focus({ preventScroll: true })
  // Before anything else hears of the press, since a popup that it opens gives the keys back to where they were.
  document.addEventListener('mousedown', hear, true)
  document.addEventListener('pointerdown', hearImage, true)
  return () => {
    document.removeEventListener('mousedown', hear, true)
    document.removeEventListener('pointerdown', hearImage, true)
  }
}
