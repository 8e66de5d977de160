/** Sets how drawings are painted, in the toolkit's own terms. */
import { annotation as toolkitAnnotations } from '@cornerstonejs/tools'

/** All values are texts, even widths and sizes. The toolkit knows more of them than the program sets. */
export type DrawingStyle = Readonly<Record<string, string | boolean>>

const { style } = toolkitAnnotations.config

type ToolkitStyles = Parameters<typeof style.setDefaultToolStyles>[0]

/** Sets the style of each tool, by the toolkit's names, for all viewports of the page, also those to come. */
export function setToolStyles(styles: Readonly<Record<string, DrawingStyle>>): void {
  const { global } = style.getDefaultToolStyles()
  style.setDefaultToolStyles({ global, ...styles } as ToolkitStyles)
}

/** Sets a style for a viewport, which takes precedence over the styles of its tools. */
export function setViewportStyle(viewportId: string, own: DrawingStyle): void {
  style.setViewportToolStyles(viewportId, { global: own } as ToolkitStyles)
}

/** Sets the style of a single drawing, by its id. It takes precedence over all other styles. */
export function setAnnotationStyle(id: string, own: DrawingStyle = {}): void {
  style.setAnnotationStyles(id, own)
}

/**
 * The toolkit's own shadow makes small letters hard to read on a bright image, and does not reach lines at all. Without one,
 * bright lines are lost on white. A black line would only be blurred.
 */
const PAINT = `.svg-layer :is(line, path, polyline, polygon, ellipse, circle, rect):not([stroke="#000000"]) {
  filter: drop-shadow(0 0 0.75px rgb(0 0 0 / 90%)) drop-shadow(0 0 0.75px rgb(0 0 0 / 90%));
}
.svg-layer text[pointer-events] {
  stroke: rgb(0 0 0 / 80%); stroke-width: 3px; stroke-linejoin: round; paint-order: stroke; filter: none !important;
  font-family: var(--font, system-ui, sans-serif); font-variant-numeric: tabular-nums;
}`

/**
 * Puts the rule into the viewport's layer of drawings rather than into a style sheet, so that pictures made from the
 * layer have it too.
 */
export function paintDrawings(viewport: Element | undefined): void {
  const definitions = viewport?.querySelector('.svg-layer defs')
  if (!definitions || definitions.querySelector('style')) return
  const rule = document.createElementNS('http://www.w3.org/2000/svg', 'style')
  rule.textContent = PAINT
  definitions.append(rule)
}
