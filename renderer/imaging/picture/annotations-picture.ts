/** A picture of what chosen tools have drawn on the image that a viewport shows at this moment. */
import { getEnabledElementByViewportId } from '@cornerstonejs/core'
import { AnnotationDisplayTool, Enums, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { isBeingDrawn } from '../annotations/annotation-events.ts'
import { annotationsOfViewport } from '../annotations/annotations.ts'
import { textsOf, type InPicture } from '../texts/text-pass.ts'

type Tool = Partial<AnnotationDisplayTool>

/** Has the tool draw as if no drawing were selected or under the pointer. */
function drawAtRest(tool: Tool, draw: () => void): void {
  const { getStyle } = AnnotationDisplayTool.prototype
  tool.getStyle = (property, specifications) => getStyle.call(tool, property, specifications, undefined)
  try {
    draw()
  } finally {
    delete tool.getStyle
  }
}

/** Hides the rings round the ends under the pointer. Answers the function that brings them back. */
function hideRings(viewportId: string): () => void {
  const rings = annotationsOfViewport(viewportId).flatMap(({ data: { handles } }) => (handles ? [{ handles, index: handles.activeHandleIndex }] : []))
  for (const { handles } of rings) handles.activeHandleIndex = null
  return () => {
    for (const { handles, index } of rings) handles.activeHandleIndex = index
  }
}

/** How wide the longest label is, as a multiple of its font size. */
const LABEL_EMS = 4

/** In a picture as small as the image's own matrix, "10 cm" would otherwise read "50 cm". */
function enlargeScaleLabel(scale: SVGElement | undefined, width: number, textPx = 0): void {
  const label = scale?.querySelector('text')
  if (!label) return
  const fontPx = Math.min(textPx, (width - Number(label.getAttribute('x'))) / LABEL_EMS)
  if (fontPx > Number.parseFloat(label.style.fontSize)) label.style.fontSize = `${fontPx}px`
}

/**
 * The picture is as large as the viewport, in px. Answers undefined when the chosen tools have drawn nothing there. It is drawn into a
 * layer of its own, so that the screen stays as it is, and what the picture leaves out pushes no text away.
 */
export function annotationsPicture(viewportId: string, wanted: InPicture): SVGSVGElement | undefined {
  const enabled = getEnabledElementByViewportId(viewportId)
  const group = enabled && ToolGroupManager.getToolGroupForViewport(viewportId, enabled.renderingEngineId)
  const layer = enabled?.viewport.element.querySelector<SVGSVGElement>('.svg-layer')
  if (!group || !layer) return undefined

  const svg = layer.cloneNode() as SVGSVGElement
  const { clientWidth, clientHeight } = enabled.viewport.element
  svg.setAttribute('viewBox', `0 0 ${clientWidth} ${clientHeight}`)
  const definitions = layer.querySelector('defs')
  if (definitions) svg.append(definitions.cloneNode(true))
  const unfinished = annotationsOfViewport(viewportId).filter(isBeingDrawn).map(({ annotationUID }) => `${annotationUID}::`)
  const nodes = new Map<string, SVGElement>()
  const drawing: Types.SVGDrawingHelper = {
    svgLayerElement: svg as unknown as HTMLDivElement,
    svgNodeCacheForCanvas: {},
    getSvgNode: (key) => nodes.get(key) as SVGGElement | undefined,
    appendNode(node, key) {
      if (unfinished.some((id) => key.startsWith(id))) return
      nodes.set(key, node)
      svg.append(node)
    },
    setNodeTouched: () => {},
    clearUntouched: () => {},
  }
  textsOf(drawing, enabled.viewport, wanted)
  const bringRingsBack = hideRings(viewportId)
  for (const name of Object.keys(group.toolOptions)) {
    if (group.getToolOptions(name)?.mode === Enums.ToolModes.Disabled || wanted.tools?.has(name) === false) continue
    const tool = group.getToolInstance(name) as Tool
    drawAtRest(tool, () => tool.renderAnnotation?.(enabled, drawing))
  }
  drawing.clearUntouched()
  bringRingsBack()
  enlargeScaleLabel(nodes.get('scale'), clientWidth, wanted.textPx)
  return nodes.size > 0 ? svg : undefined
}
