/** A picture of what chosen tools have drawn on the image that a viewport shows at this moment. */
import { getEnabledElementByViewportId } from '@cornerstonejs/core'
import { drawing, Enums, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { redrawAnnotations } from '../annotations/annotations.ts'
import type { Box } from '../annotations/place-beside.ts'
import { takenSoFar } from '../annotations/text-places.ts'
import { ScaleOverlayTool } from '../tools/scale-overlay-tool.ts'

type Tool = { renderAnnotation?(element: unknown, drawing: Types.SVGDrawingHelper): unknown }

type Wanted = {
  /** The tools, by the toolkit's names. */
  readonly tools: readonly string[]
  readonly scale: boolean
  /** What will lie on the drawings. Absent where the texts are to stand as they do on screen. */
  readonly covers?: readonly Box[]
}

/** The picture is as large as the viewport, in px. Answers undefined when the chosen tools have drawn nothing there. */
export function annotationsPicture(viewportId: string, { tools, scale, covers }: Wanted): SVGSVGElement | undefined {
  const enabled = getEnabledElementByViewportId(viewportId)
  const group = enabled && ToolGroupManager.getToolGroupForViewport(viewportId, enabled.renderingEngineId)
  const layer = enabled?.viewport.element.querySelector<SVGSVGElement>('.svg-layer')
  if (!group || !layer) return undefined

  const wanted = new Set(scale ? [...tools, ScaleOverlayTool.toolName] : tools)
  const nodes = new Set<Element>()
  // The toolkit would draw for a new image only with the next animation frame. All tools must draw here, since their
  // texts make way for each other.
  drawing.draw(enabled.viewport.element, (helper: Types.SVGDrawingHelper) => {
    let isWanted = false
    const note = (node: Element | undefined) => node && isWanted && nodes.add(node)
    const noting: Types.SVGDrawingHelper = {
      ...helper,
      appendNode(node, key) {
        note(node)
        helper.appendNode(node, key)
      },
      setNodeTouched(key) {
        note(helper.getSvgNode(key))
        helper.setNodeTouched(key)
      },
    }
    takenSoFar(noting, viewportId, covers)
    for (const name of Object.keys(group.toolOptions)) {
      if (group.getToolOptions(name)?.mode === Enums.ToolModes.Disabled) continue
      isWanted = wanted.has(name)
      const tool = group.getToolInstance(name) as Tool
      tool.renderAnnotation?.(enabled, noting)
    }
  })
  // On screen, other things may lie on the drawings.
  if (covers) redrawAnnotations(viewportId)
  if (nodes.size === 0) return undefined

  const svg = layer.cloneNode() as SVGSVGElement
  svg.setAttribute('viewBox', `0 0 ${enabled.viewport.element.clientWidth} ${enabled.viewport.element.clientHeight}`)
  for (const child of layer.children) if (child.localName === 'defs' || nodes.has(child)) svg.append(child.cloneNode(true))
  return svg
}
