/**
 * A picture of what chosen tools have drawn on the image that a viewport shows at this moment. Every text stands where
 * it is on screen.
 */
import { getEnabledElementByViewportId } from '@cornerstonejs/core'
import { drawing, Enums, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { ScaleOverlayTool } from '../tools/scale-overlay-tool.ts'

type Tool = { renderAnnotation?(element: unknown, drawing: Types.SVGDrawingHelper): unknown }

type Wanted = {
  /** The tools, by the toolkit's names. */
  readonly tools: readonly string[]
  readonly scale: boolean
}

/** The picture is as large as the viewport, in px. Answers undefined when the chosen tools have drawn nothing there. */
export function annotationsPicture(viewportId: string, { tools, scale }: Wanted): SVGSVGElement | undefined {
  const enabled = getEnabledElementByViewportId(viewportId)
  const group = enabled && ToolGroupManager.getToolGroupForViewport(viewportId, enabled.renderingEngineId)
  const layer = enabled?.viewport.element.querySelector<SVGSVGElement>('.svg-layer')
  if (!group || !layer) return undefined

  const wanted = new Set(scale ? [...tools, ScaleOverlayTool.toolName] : tools)
  const nodes = new Set<Element>()
  // The toolkit would draw for a new image only with the next animation frame. All tools must draw here, since their
  // texts make way for each other.
  drawing.draw(enabled.viewport.element, (helper: Types.SVGDrawingHelper) => {
    for (const name of Object.keys(group.toolOptions)) {
      if (group.getToolOptions(name)?.mode === Enums.ToolModes.Disabled) continue
      const note = (node: Element | undefined) => node && wanted.has(name) && nodes.add(node)
      const tool = group.getToolInstance(name) as Tool
      tool.renderAnnotation?.(enabled, {
        ...helper,
        appendNode(node, key) {
          note(node)
          helper.appendNode(node, key)
        },
        setNodeTouched(key) {
          note(helper.getSvgNode(key))
          helper.setNodeTouched(key)
        },
      })
    }
  })
  if (nodes.size === 0) return undefined

  const svg = layer.cloneNode() as SVGSVGElement
  svg.setAttribute('viewBox', `0 0 ${enabled.viewport.element.clientWidth} ${enabled.viewport.element.clientHeight}`)
  for (const child of layer.children) if (child.localName === 'defs' || nodes.has(child)) svg.append(child.cloneNode(true))
  return svg
}
