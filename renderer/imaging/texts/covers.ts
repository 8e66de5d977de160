/** Tells what lies on top of a viewport's image, such as letters and bars, since it would hide the texts of drawings. */
import type { Box } from '#shared/geometry/box.ts'
import { annotationsOfViewport, redrawAnnotations } from '../annotations/annotations.ts'

/** The element of each cell that holds the image and all that lies on it, by the id of its viewport. */
const cells = new Map<string, HTMLElement>()

/** No text may touch what covers it. */
const AROUND_PX = 2

/** In px of the cell, without what is not shown. */
function boxesIn(cell: HTMLElement, selector: string): readonly (readonly [Box, HTMLElement])[] {
  const outside = cell.getBoundingClientRect()
  const [left, top] = [outside.x + cell.clientLeft, outside.y + cell.clientTop]
  return [...cell.querySelectorAll<HTMLElement>(selector)].flatMap((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    return width > 0 && height > 0 ? [[{ x: x - left, y: y - top, width, height }, element] as const] : []
  })
}

const COVERS = '[data-on-image]:not([data-on-image="folding"])'

/**
 * An element with the attribute `data-on-image` covers what is beneath it. With the value "panel" it lets nothing through, and with
 * "column" it covers all above and below, too. With "saved" it belongs to the image, and covers it in pictures as well.
 * "folding" is the whole of a panel of which only some is on the image most of the time.
 */
export const coversIn = (cell: HTMLElement, selector = COVERS): readonly Box[] => boxesIn(cell, selector).map(([{ x, y, width, height }, { dataset }]) => {
  const across = { x: x - AROUND_PX, width: width + 2 * AROUND_PX }
  return dataset.onImage === 'column' ? { ...across, y: 0, height: cell.clientHeight } : { ...across, y: y - AROUND_PX, height: height + 2 * AROUND_PX }
})

export function coversOn(viewportId: string, selector?: string): readonly Box[] {
  const cell = cells.get(viewportId)
  return cell ? coversIn(cell, selector) : []
}

function boxesOn(viewportId: string, selector: string): readonly Box[] {
  const cell = cells.get(viewportId)
  return cell ? boxesIn(cell, selector).map(([box]) => box) : []
}

/** The covers under which not even a line can be seen. */
export const panelsOn = (viewportId: string): readonly Box[] => boxesOn(viewportId, '[data-on-image="column"], [data-on-image="panel"]')

export const foldingOn = (viewportId: string): readonly Box[] => boxesOn(viewportId, '[data-on-image="folding"]')

/** Keeps the texts of drawings off all that lies on the image, also when that moves or grows. Answers the function that ends it. */
export function keepTextsUncovered(viewportId: string, cell: HTMLElement): () => void {
  cells.set(viewportId, cell)
  let before = ''
  const changes = new MutationObserver(() => {
    if (annotationsOfViewport(viewportId).length === 0) return
    const now = JSON.stringify([coversOn(viewportId), foldingOn(viewportId)])
    if (now !== before) redrawAnnotations(viewportId)
    before = now
  })
  changes.observe(cell, { subtree: true, childList: true, characterData: true, attributes: true })
  return () => {
    changes.disconnect()
    cells.delete(viewportId)
  }
}
