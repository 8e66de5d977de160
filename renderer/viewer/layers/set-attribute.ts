/** Sets an attribute only if its value is new, because the browser paints an element again even for the same value. */
export function setAttribute(element: Element, name: string, value: string): void {
  if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}
