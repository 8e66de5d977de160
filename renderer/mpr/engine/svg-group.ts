import type { Types } from '@cornerstonejs/tools'

/** The tool's own group in the drawing over a view. It stays for as long as each drawing asks for it. */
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
