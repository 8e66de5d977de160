/** Tells what lies on top of a viewport's image, such as letters and bars, since it would hide the texts of drawings. */
import { annotationsOfViewport, redrawAnnotations } from './annotations.ts'
import type { Box } from './place-beside.ts'

/** The element of each cell that holds the image and all that lies on it, by the id of its viewport. */
const cells = new Map<string, HTMLElement>()

/** No text may touch what covers it. */
const AROUND_PX = 2

export function coversOn(viewportId: string): readonly Box[] {
  const cell = cells.get(viewportId)
  return cell ? coversIn(cell) : []
}

/** In px of the cell. An element with the attribute `data-on-image` covers what is beneath it, and one with the value "column" all above and below, too. */
export function coversIn(cell: HTMLElement): readonly Box[] {
  const outside = cell.getBoundingClientRect()
  const own = { x: outside.x + cell.clientLeft, y: outside.y + cell.clientTop, height: cell.clientHeight }
  return [...cell.querySelectorAll<HTMLElement>('[data-on-image]')].flatMap((element) => {
    const { x, y, width, height } = element.getBoundingClientRect()
    if (width === 0 || height === 0) return []
    const across = { x: x - own.x - AROUND_PX, width: width + 2 * AROUND_PX }
    return element.dataset.onImage === 'column' ? { ...across, y: 0, height: own.height } : { ...across, y: y - own.y - AROUND_PX, height: height + 2 * AROUND_PX }
  })
}

/** Keeps the texts of drawings off all that lies on the image, also when that moves or grows. Answers the function that ends it. */
export function keepTextsUncovered(viewportId: string, cell: HTMLElement): () => void {
  cells.set(viewportId, cell)
  let before = ''
  const changes = new MutationObserver(() => {
    if (annotationsOfViewport(viewportId).length === 0) return
    const now = JSON.stringify(coversOn(viewportId))
    if (now !== before) redrawAnnotations(viewportId)
    before = now
  })
  changes.observe(cell, { subtree: true, childList: true, characterData: true, attributes: true })
  return () => {
    changes.disconnect()
    cells.delete(viewportId)
  }
}
