import { useRef, type MouseEvent } from 'react'

/**
 * Many people press everything twice. If something has moved since the first press, the second one does not reach what has come to lie
 * under the pointer: it would delete another entry, or take another tool. Buttons that are there to be pressed on and on may be new ones
 * after each press, which `data-repeats` on something around them says. The window has to take the answered function as
 * `onClickCapture`.
 */
export function useKeptPresses(): (event: MouseEvent) => void {
  const pressed = useRef<Element>(undefined)
  return (event) => {
    const target = event.target as Element
    const control = target.closest('button, label, summary') ?? target
    if (event.detail < 2) pressed.current = control
    if (control === pressed.current || control.closest('[data-repeats]')) return
    event.preventDefault()
    event.stopPropagation()
  }
}
