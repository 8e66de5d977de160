/** How drawings look, in the toolkit's own terms. */
import { annotation as toolkitAnnotations } from '@cornerstonejs/tools'

/** Its values are texts, widths and sizes included; there are more of them than the program sets. */
export type DrawingStyle = Readonly<Record<string, string | boolean>>

const { style } = toolkitAnnotations.config

type ToolkitStyles = Parameters<typeof style.setDefaultToolStyles>[0]

/** By the toolkit's names of its tools, for every viewport of the page, those to come included. */
export function setToolStyles(styles: Readonly<Record<string, DrawingStyle>>): void {
  const { global } = style.getDefaultToolStyles()
  style.setDefaultToolStyles({ global, ...styles } as ToolkitStyles)
}

/** Goes before the styles of its tools. */
export function setViewportStyle(viewportId: string, own: DrawingStyle): void {
  style.setViewportToolStyles(viewportId, { global: own } as ToolkitStyles)
}

/** Of a single drawing, by its id; it goes before all others. */
export function setAnnotationStyle(id: string, own: DrawingStyle = {}): void {
  style.setAnnotationStyles(id, own)
}

/** The toolkit's own shadow makes small letters hard to read on a bright image. */
const TEXT_LOOK = `.svg-layer text[pointer-events] {
  stroke: rgb(0 0 0 / 80%); stroke-width: 3px; stroke-linejoin: round; paint-order: stroke; filter: none !important;
  font-family: var(--font, system-ui, sans-serif); font-variant-numeric: tabular-nums;
}`

/** It stands in the viewport's layer of drawings and not in a style sheet: a picture that is made of the layer has it too. */
export function setTextLook(viewport: Element | undefined): void {
  const definitions = viewport?.querySelector('.svg-layer defs')
  if (!definitions || definitions.querySelector('style')) return
  const look = document.createElementNS('http://www.w3.org/2000/svg', 'style')
  look.textContent = TEXT_LOOK
  definitions.append(look)
}
