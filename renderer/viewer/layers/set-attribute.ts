/** Most pictures leave what lies on them in its place, and the browser would paint it again even if it is told the same. */
export function setAttribute(element: Element, name: string, value: string): void {
  if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}
