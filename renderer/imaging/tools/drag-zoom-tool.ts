import { ZoomTool, type Types } from '@cornerstonejs/tools'

/** Of the size at which the whole image fits its cell. */
export const ZOOM_MIN = 0.1
export const ZOOM_MAX = 40

/** The toolkit's own takes away a fifth of the height for each fifth of the cell: one quick move and a single pixel fills it. */
export class DragZoomTool extends ZoomTool {
  static override toolName = 'Zoom'

  constructor(...props: ConstructorParameters<typeof ZoomTool>) {
    super(...props)
    Object.assign(this.configuration, { minZoomScale: ZOOM_MIN, maxZoomScale: ZOOM_MAX })
  }

  override _dragCallback(event: Types.EventTypes.InteractionEventType): void {
    const { detail } = event
    const { element, deltaPoints } = detail
    const [x, y] = deltaPoints.canvas
    // What the toolkit multiplies by 1 - y / fifth shrinks evenly then, and never to nothing.
    const fifth = element.clientHeight / 5
    const even = fifth * (1 - Math.exp(-y / fifth))
    super._dragCallback({ ...event, detail: { ...detail, deltaPoints: { ...deltaPoints, canvas: [x, even] } } } as typeof event)
  }
}
