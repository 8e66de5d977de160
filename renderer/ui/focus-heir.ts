import { useLayoutEffect, type RefObject } from 'react'

/**
 * Hands the focus to the panel around a part of the page when the part goes away together with the element that has it.
 * Otherwise the next press of the Tab key would begin somewhere else. The panel is marked by the `tabIndex` -1.
 */
export function useFocusHeir(part: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = part.current
    return () => {
      if (element?.contains(document.activeElement)) element.closest<HTMLElement>('[tabindex="-1"]')?.focus({ preventScroll: true })
    }
  }, [part])
}
