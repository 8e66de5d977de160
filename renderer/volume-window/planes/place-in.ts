import type { Point } from '#shared/geometry/view-place.ts'

/** Where the pointer is, in pixels from the element's upper left corner. */
export function placeIn(element: Element, { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point {
  const { left, top } = element.getBoundingClientRect()
  return [clientX - left, clientY - top]
}
