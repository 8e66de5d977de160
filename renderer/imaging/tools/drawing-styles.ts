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
