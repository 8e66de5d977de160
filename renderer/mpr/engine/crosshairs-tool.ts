import { getEnabledElementByViewportId, type Types } from '@cornerstonejs/core'
import { AnnotationDisplayTool, type Types as ToolTypes } from '@cornerstonejs/tools'
import type { Point } from '#shared/geometry/view-place.ts'
import type { Plane } from '../../imaging/index.ts'
import { SCREEN_ONLY } from '../../volume-window/index.ts'
import { crosshairLines, RING_PX, type CrosshairLine } from '../planes/crosshair-lines.ts'
import { crossingOf, PLANES } from '../planes/mpr-cameras.ts'
import { PLANE_COLOURS } from '../planes/plane-colours.ts'
import { mprControls } from './controls.ts'
import { MPR_VIEWPORT_IDS, mprView } from './mpr-view.ts'
import { svgGroup } from './svg-group.ts'

type Crosshair = { readonly centre: Point; readonly lines: readonly CrosshairLine[] }

/** The crosshairs as they lie in a view now; undefined while they are hidden. */
export function crosshairIn(plane: Plane): Crosshair | undefined {
  const viewport = getEnabledElementByViewportId(MPR_VIEWPORT_IDS[plane])?.viewport
  const { view } = mprView.getState()
  if (!viewport || !view || !mprControls.getState().areCrosshairsShown) return undefined
  const { clientWidth: width, clientHeight: height } = viewport.element
  const centre = viewport.worldToCanvas([...crossingOf(view.cameras)])
  return { centre, lines: crosshairLines(view.cameras, plane, centre, { width, height }) }
}

/** The radius of a handle, which is a square: its corners lie this far from its middle. */
const HANDLE_PX = 5
const CENTRE_PX = 3

const at = ([x, y]: Point) => `${x.toFixed(1)} ${y.toFixed(1)}`

function drawnLine({ plane, ends: [from, to], handles }: CrosshairLine): string {
  const side = HANDLE_PX * Math.SQRT2
  const squares = handles.map(([x, y]) => `M${at([x - side / 2, y - side / 2])}h${side}v${side}h${-side}z`)
  const rings = handles.map(([x, y]) => `<circle cx="${x.toFixed(1)}" cy="${y.toFixed(1)}" r="${RING_PX - 1}" stroke-width="2"/>`)
  const colour = PLANE_COLOURS[plane]
  return `<g stroke="${colour}"><path d="M${at(from)}L${at(to)}"/><path d="${squares.join('')}" fill="${colour}" stroke="none"/><g ${SCREEN_ONLY}>${rings.join('')}</g></g>`
}

/** Draws the lines along which the other two planes cut a view. plane-mouse.ts moves them. */
export class CrosshairsTool extends AnnotationDisplayTool {
  static override toolName = 'Crosshairs'

  override renderAnnotation({ viewport }: Types.IEnabledElement, drawing: ToolTypes.SVGDrawingHelper): boolean {
    const plane = PLANES.find((each) => MPR_VIEWPORT_IDS[each] === viewport.id)
    const crosshair = plane && crosshairIn(plane)
    if (!crosshair) return false
    const [x, y] = crosshair.centre
    const group = svgGroup(drawing, 'crosshairs', 'none')
    // They cross the whole view, so they lie under the measurements and their figures, also when they are drawn later.
    if (group.previousSibling) group.parentNode!.prepend(group)
    group.innerHTML = `${crosshair.lines.map(drawnLine).join('')}<circle cx="${x}" cy="${y}" r="${CENTRE_PX}" fill="#ffffffe6"/>`
    return true
  }
}
