/** The toolkit's tools that enclose a region, with the movements that they take wrongly. */
import { getEnabledElement, type Types as CoreTypes } from '@cornerstonejs/core'
import { EllipticalROITool, Enums, PlanarFreehandROITool, RectangleROITool, type Types } from '@cornerstonejs/tools'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { distanceToLine } from '#shared/geometry/view-place.ts'
import { rectangleOutline } from '../measure/outline.ts'
import { stretchedEllipse, stretchedRectangle, type FourPoints } from '../measure/stretched-shape.ts'

type Movement = Types.EventTypes.InteractionEventType
type Stretch = typeof stretchedRectangle

/** Moves a point of the shape to where the hand is. */
function stretch({ data }: Types.Annotation, before: FourPoints, moved: number, { detail }: Movement, stretched: Stretch): void {
  const { viewUp, viewPlaneNormal } = getEnabledElement(detail.element)!.viewport.getCamera()
  const plane = { up: viewUp as Vector3, normal: viewPlaneNormal as Vector3 }
  data.handles!.points = stretched(before, moved, detail.currentPoints.world as Vector3, plane) as CoreTypes.Point3[]
}

const pointsNow = ({ data }: Types.Annotation) => structuredClone(data.handles!.points) as unknown as FourPoints

/** The toolkit's own tool turns a rectangle upright on screen when a corner is moved, and looks for its sides as if it were. */
export class OwnRectangleTool extends RectangleROITool {
  static override toolName = 'RectangleROI'

  constructor(...settings: ConstructorParameters<typeof RectangleROITool>) {
    super(...settings)
    const drag = this._dragCallback
    this._dragCallback = (movement) => {
      const { annotation, handleIndex, newAnnotation } = this.editData!
      const before = pointsNow(annotation)
      drag(movement)
      if (!newAnnotation && handleIndex !== undefined) stretch(annotation, before, handleIndex, movement, stretchedRectangle)
    }
    this.isPointNearTool = (element, { data }, place, proximity) => {
      const { viewport } = getEnabledElement(element)!
      const corners = rectangleOutline(data).map((corner) => viewport.worldToCanvas(corner as CoreTypes.Point3))
      return corners.some((corner, index) => distanceToLine(place, corner, corners.at(index - 1)!) <= proximity)
    }
  }
}

/** The toolkit's own tool measures an ellipse along the edges of the screen when an end is moved, and presses a turned one flat. */
export class OwnEllipseTool extends EllipticalROITool {
  static override toolName = 'EllipticalROI'

  constructor(...settings: ConstructorParameters<typeof EllipticalROITool>) {
    super(...settings)
    const hold = this.handleSelectedCallback
    let before: FourPoints
    this.handleSelectedCallback = (press, ellipse, end) => {
      before = pointsNow(ellipse)
      hold(press, ellipse, end)
    }
    this._dragHandle = (movement) => {
      const { annotation, handleIndex } = this.editData!
      stretch(annotation, before, handleIndex!, movement, stretchedEllipse)
    }
  }
}

/**
 * In the toolkit every tool reshapes an outline when a movement begins on it. A large one lies everywhere, and whoever
 * scrolls or measures a length from its edge does not mean to change it. Only the tool that draws outlines does.
 */
export class OwnOutlineTool extends PlanarFreehandROITool {
  static override toolName = 'PlanarFreehandROI'

  constructor(...settings: ConstructorParameters<typeof PlanarFreehandROITool>) {
    super(...settings)
    const [holdEnd, holdLine] = [this.handleSelectedCallback, this.toolSelectedCallback]
    const isChosen = () => this.mode === Enums.ToolModes.Active
    this.handleSelectedCallback = (...held) => isChosen() && holdEnd(...held)
    this.toolSelectedCallback = (...held) => isChosen() && holdLine(...held)
  }

  /** The toolkit still finds the ends of an open line after it was closed, and would tear it open there. */
  override getHandleNearImagePoint(...asked: Parameters<PlanarFreehandROITool['getHandleNearImagePoint']>) {
    const [, { data }] = asked
    const near = super.getHandleNearImagePoint(...asked)
    return data.contour?.closed && near !== data.handles?.textBox ? undefined : near
  }
}
