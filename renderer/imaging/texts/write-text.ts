/** Writes a text onto an image, with the line that leads to its drawing. The toolkit has the browser measure each text anew whenever it draws. */
import type { Types } from '@cornerstonejs/tools'
import type { PlacedText } from './arrange-texts.ts'

export type TextStyle = {
  readonly fontPx: number
  readonly weight?: number
  readonly color: string
  /** The colour of a box behind the text. It may be empty. */
  readonly background?: string
  /** A line of this width always leads to the drawing. */
  readonly wayPx?: number
}

const SVG = 'http://www.w3.org/2000/svg'

function element(name: string, attributes: Readonly<Record<string, string | number>>, ...content: readonly (Element | string)[]): SVGElement {
  const made = document.createElementNS(SVG, name)
  for (const [attribute, value] of Object.entries(attributes)) made.setAttribute(attribute, String(value))
  made.append(...content)
  return made
}

/** How far the box behind a text reaches beyond it. */
const MARGIN_PX = 2

function partsOf({ lines, box, towards, way, isDoubtful }: PlacedText, { fontPx, weight = 400, color, background, wayPx = 0 }: TextStyle): readonly SVGElement[] {
  const { x, y, width, height } = box
  const path = way && (isDoubtful || wayPx > 0) && { d: `M${way.map(([toX, toY]) => `${toX - x} ${toY - y}`).join('L')}`, fill: 'none' }
  const anchor = { start: 0, middle: width / 2, end: width }[towards]
  return [
    // Without the dark line below, nobody would see the other one on bone.
    ...(path ? [element('path', { ...path, stroke: '#000000', 'stroke-width': 3, 'stroke-opacity': 0.6 })] : []),
    ...(path ? [element('path', { ...path, stroke: color, 'stroke-width': wayPx || 1, ...(!wayPx && { 'stroke-dasharray': '4 2' }) })] : []),
    ...(background ? [element('rect', { x: -MARGIN_PX, y: -MARGIN_PX, width: width + 2 * MARGIN_PX, height: height + 2 * MARGIN_PX, fill: background })] : []),
    element(
      'text',
      { fill: color, 'font-size': `${fontPx}px`, 'font-weight': weight, 'text-anchor': towards, 'pointer-events': 'visible', style: 'user-select: none; pointer-events: none' },
      ...lines.map((line) => element('tspan', { x: anchor, dy: '1.2em' }, line)),
    ),
  ]
}

/** What each group says by now. */
const written = new WeakMap<Element, string>()

export function writeText(svg: Types.SVGDrawingHelper, id: string, text: PlacedText, style: TextStyle): void {
  const key = `${id}::text::1`
  let group = svg.getSvgNode(key) as Element | undefined
  if (!group) {
    group = element('g', { 'data-annotation-uid': id })
    svg.appendNode(group as SVGElement, key)
  }
  svg.setNodeTouched(key)
  const { x, y } = text.box
  group.setAttribute('transform', `translate(${x} ${y})`)
  const content = JSON.stringify([text.lines, text.towards, text.isDoubtful, text.way?.map(([toX, toY]) => [toX - x, toY - y]), style])
  if (written.get(group) !== content) group.replaceChildren(...partsOf(text, style))
  written.set(group, content)
}
