/** Writes a text onto an image, with the line that leads to its drawing. The toolkit has the browser measure each text anew whenever it draws. */
import type { Types } from '@cornerstonejs/tools'
import type { Box } from '#shared/geometry/box.ts'
import { pointOn, sharesWithin, type Line } from '#shared/geometry/clip-line.ts'
import { isolated } from '../../ui/index.ts'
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

/** How far the box behind a text reaches beyond its sides. It covers no more of the image than the letters need. */
const MARGIN_PX = 2

function wordsOf({ lines, box: { width }, towards }: PlacedText, { fontPx, weight = 400, color, background }: TextStyle): readonly SVGElement[] {
  const anchor = { start: 0, middle: width / 2, end: width }[towards]
  const look = { fill: color, 'font-size': `${fontPx}px`, 'font-weight': weight, 'text-anchor': towards }
  return [
    ...(background ? [element('rect', { x: -MARGIN_PX, y: 0.2 * fontPx, width: width + 2 * MARGIN_PX, height: 1.2 * lines.length * fontPx, fill: background })] : []),
    element(
      'text', { ...look, 'pointer-events': 'visible', style: 'user-select: none; pointer-events: none' },
      ...lines.map((line) => element('tspan', { x: anchor, dy: '1.2em' }, isolated(line))),
    ),
  ]
}

/** A line that touches a figure reads as its minus sign, so it ends this far beside the text, as a share of the height of its letters. */
const GAP = 0.4

/** What is drawn of the line between a text and its drawing. Of a short one half is left. Letters stand at the foot of their box, with room above them. */
export function drawnWay(way: Line, { x, y, width, height }: Box, fontPx: number): Line {
  const gap = GAP * fontPx
  const [, end] = sharesWithin(way, { x: x - gap, y, width: width + 2 * gap, height: height + gap / 2 }) ?? [0, 0]
  return [pointOn(way, Math.min(end, 0.5)), way[1]]
}

function wayOf({ box, way }: PlacedText, { fontPx, color, wayPx = 0 }: TextStyle): readonly SVGElement[] {
  const line = { d: `M${drawnWay(way!, box, fontPx).map(([toX, toY]) => `${toX - box.x} ${toY - box.y}`).join('L')}`, fill: 'none' }
  return [
    // Without this dark line, nobody would see the other one on bone.
    element('path', { ...line, stroke: '#000000', 'stroke-width': 3, 'stroke-opacity': 0.6 }),
    element('path', { ...line, stroke: color, 'stroke-width': wayPx || 1, ...(!wayPx && { 'stroke-dasharray': '4 2' }) }),
  ]
}

/** What each group holds by now. */
const written = new WeakMap<Element, string>()

export function writeText(svg: Types.SVGDrawingHelper, id: string, text: PlacedText, style: TextStyle): void {
  const { box: { x, y }, lines, towards, way, isDoubtful } = text
  const content = JSON.stringify([lines, towards, isDoubtful, way?.map(([toX, toY]) => [toX - x, toY - y]), style])
  const write = (key: string, attributes: Readonly<Record<string, string>>, partsOf: typeof wordsOf) => {
    let group = svg.getSvgNode(key) as SVGElement | undefined
    if (!group) {
      group = element('g', attributes)
      svg.appendNode(group, key)
    }
    svg.setNodeTouched(key)
    group.setAttribute('transform', `translate(${x} ${y})`)
    if (written.get(group) !== content) group.replaceChildren(...partsOf(text, style))
    written.set(group, content)
    return group
  }
  write(`${id}::text::words`, { 'data-annotation-uid': id }, wordsOf)
  if (!way || !(isDoubtful || style.wayPx)) return
  const group = write(`${id}::text::way`, {}, wayOf)
  // It lies below all texts, and a text never below a line.
  if (group.previousElementSibling) group.parentElement?.prepend(group)
}
