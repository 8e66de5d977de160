import type { Point, Size } from '../line/flat-view.ts'

/** In px from the element's upper left corner. */
export function placeIn(element: Element, { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>): Point {
  const { left, top } = element.getBoundingClientRect()
  return [clientX - left, clientY - top]
}

export const sizeOf = ({ clientWidth: width, clientHeight: height }: Element): Size => ({ width, height })
