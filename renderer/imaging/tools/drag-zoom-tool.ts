import { ZoomTool, type Types } from '@cornerstonejs/tools'
import { distanceInView } from '#shared/geometry/view-place.ts'

type TouchDrag = Types.EventTypes.TouchDragEventType

/** The limits of the zoom. At 1 the whole image just fits its cell. */
export const ZOOM_MIN = 0.1
export const ZOOM_MAX = 40

/** A notch of the wheel zooms as far as a drag by so many pixels. */
const NOTCH_PX = 5

/**
 * Zooms evenly. In the toolkit's own tool each fifth of the cell takes away a fifth of the visible height, so that one
 * quick move fills the cell with a single pixel.
 */
export class DragZoomTool extends ZoomTool {
  static override toolName = 'Zoom'

  constructor(...props: ConstructorParameters<typeof ZoomTool>) {
    super(...props)
    Object.assign(this.configuration, { minZoomScale: ZOOM_MIN, maxZoomScale: ZOOM_MAX })
    const dragOneFinger = this.touchDragCallback
    this.touchDragCallback = (event) => {
      const drag = event as TouchDrag
      if (drag.detail.currentPointsList.length === 2) this.followFingers(drag)
      else dragOneFinger(event)
    }
  }

  override _dragCallback(event: Types.EventTypes.InteractionEventType): void {
    const { detail } = event
    const { element, deltaPoints } = detail
    const [x, y] = deltaPoints.canvas
    // The toolkit multiplies the height by 1 - y / fifth. With this value of y the height shrinks evenly, and never to nothing.
    const fifth = element.clientHeight / 5
    const even = fifth * (1 - Math.exp(-y / fifth))
    super._dragCallback({ ...event, detail: { ...detail, deltaPoints: { ...deltaPoints, canvas: [x, even] } } } as typeof event)
  }

  /** Keeps what lies under two fingers under them. The toolkit would zoom several times as far. */
  private followFingers(event: TouchDrag): void {
    const { detail } = event
    const [before, now] = [detail.lastPointsList, detail.currentPointsList].map(([one, other]) => one && other && distanceInView(one.canvas, other.canvas))
    if (!before || !now) return
    this._panCallback(event)
    // What lay between the fingers before has been moved to where they are now.
    this.preMouseDownCallback({ detail: { ...detail, currentPoints: detail.lastPoints } } as TouchDrag)
    const px = (detail.element.clientHeight / 5) * Math.log(now / before)
    this._dragCallback({ detail: { ...detail, deltaPoints: { ...detail.deltaPoints, canvas: [0, px] } } } as TouchDrag)
  }

  /**
   * Zooms about the pointer, as far as the wheel was turned. In the toolkit each small step of a touchpad is a whole notch, and a
   * volume is zoomed about the place of some earlier press, which may lie on another plane.
   */
  override mouseWheelCallback({ detail }: Types.EventTypes.MouseWheelEventType): void {
    const { points, wheel } = detail
    const place = { startPoints: points, lastPoints: points, currentPoints: points }
    const drag = { detail: { ...detail, ...place, deltaPoints: { ...points, canvas: [0, -NOTCH_PX * wheel.spinY] } } } as unknown as Types.EventTypes.InteractionEventType
    this.preMouseDownCallback(drag)
    this._dragCallback(drag)
  }
}
