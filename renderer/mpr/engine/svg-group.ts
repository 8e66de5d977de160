import type { Types } from '@cornerstonejs/tools'

/**
 * The group of SVG elements that belongs to one tool. The toolkit removes the group unless each drawing of the view
 * asks for it.
 */
export function svgGroup(drawing: Types.SVGDrawingHelper, key: string, fill: string): SVGGElement {
  let group = drawing.getSvgNode(key) as SVGGElement | undefined
  if (!group) {
    group = document.createElementNS('http://www.w3.org/2000/svg', 'g')
    group.setAttribute('fill', fill)
    drawing.appendNode(group, key)
  }
  drawing.setNodeTouched(key)
  return group
}
