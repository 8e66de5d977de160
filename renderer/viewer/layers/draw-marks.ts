import { cellView, frameIndexOf, headerOfImage } from '../../imaging/index.ts'
import type { Cell } from '../cell/cell.ts'
import { shapeOf, type Attributes, type MarkShape } from './mark-shapes.ts'
import { isMeant, type LoadedPresentation } from '../state/presentations.ts'

/** For layers that name no colour. This one can be seen on bright and on dark images. */
const USUAL_COLOUR = 'rgb(255, 200, 87)'
const TEXT_SIZE = 14
const LINE_HEIGHT = 18

export function svgElement(tag: string, attributes: Attributes, children: readonly (Node | string)[] = []): SVGElement {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag)
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value))
  made.append(...children)
  return made
}

function nodeOf(shape: MarkShape, colour: string, isFilled: boolean): SVGElement {
  if (shape.tag !== 'text') {
    const inside: Attributes = isFilled ? { fill: colour, 'fill-opacity': 0.25 } : { fill: 'none' }
    const paint: Attributes = shape.isDot ? { fill: colour } : { ...inside, stroke: colour, 'stroke-width': 1.5 }
    return svgElement(shape.tag, { ...shape.attributes, ...paint })
  }
  const [x, y] = shape.at
  const first = shape.isBelow ? y + TEXT_SIZE : y
  // Measurements keep their figures off what it says.
  const paint = { 'data-on-image': 'saved', 'font-family': 'system-ui, sans-serif', 'font-size': TEXT_SIZE, fill: colour, stroke: '#000', 'stroke-width': 3, 'paint-order': 'stroke' }
  return svgElement('text', paint, shape.lines.map((line, at) => svgElement('tspan', { x, y: first + at * LINE_HEIGHT }, [line])))
}

/** The marks that a saved presentation has on the image on screen. */
function marksOn(viewportId: string, { graphics }: LoadedPresentation): LoadedPresentation['graphics'] {
  const imageId = cellView(viewportId)?.imageId()
  if (!imageId) return []
  const image = { sopInstanceUID: String(headerOfImage(imageId)?.SOPInstanceUID), frame: frameIndexOf(imageId) + 1 }
  return graphics.filter((graphic) => isMeant(graphic, image))
}

/** Whether some of them are words. Pictures that must not tell whose they are leave these out. */
export function hasSavedWords({ viewportId, state }: Pick<Cell, 'viewportId' | 'state'>): boolean {
  const { shown } = state.getState().saved
  return shown !== undefined && marksOn(viewportId, shown).some(({ kind }) => kind === 'text')
}

/** Draws them in px of the cell. */
export function drawMarks(viewportId: string, of: LoadedPresentation, withTexts = true): readonly SVGElement[] {
  return marksOn(viewportId, of).flatMap((graphic) => {
    const shape = shapeOf(graphic, cellView(viewportId)!.placeOfPixel)
    if (!shape || (shape.tag === 'text' && !withTexts)) return []
    const rgb = of.layers.find(({ name }) => name === graphic.layer)?.colorRgb
    return [nodeOf(shape, rgb ? `rgb(${rgb.join(', ')})` : USUAL_COLOUR, graphic.filled === true)]
  })
}
