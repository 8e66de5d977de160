import { isTypingTarget } from '../../ui/index.ts'

const CONTROL = 'button, a, input, textarea, select, [role="button"]'

/** Whether the space bar belongs to the control that has the focus. A cell that is itself a button leaves it to cine. */
export function isForeignSpaceTarget(target: EventTarget | null, viewportElement: HTMLElement): boolean {
  if (isTypingTarget(target)) return true
  const control = target instanceof Element ? target.closest(CONTROL) : null
  if (!control) return false
  return !(control.getAttribute('role') === 'button' && control.contains(viewportElement))
}
