import { ArrowAnnotateTool } from '@cornerstonejs/tools'

/**
 * An arrow points to where the hand has ended, and a double click on its words opens them. In the toolkit the head stays where the hand
 * has begun, and only a double click on the shaft counts.
 */
export class OwnArrowTool extends ArrowAnnotateTool {
  static override toolName = 'ArrowAnnotate'

  constructor(...settings: ConstructorParameters<typeof ArrowAnnotateTool>) {
    super(...settings)
    const begin = this.addNewAnnotation
    this.addNewAnnotation = (press) => {
      const arrow = begin(press)
      // The head of every arrow is its first point, so that is the one which the hand takes along.
      this.editData!.handleIndex = 0
      return arrow
    }
    const isNearShaft = this.isPointNearTool
    this.isPointNearTool = (element, arrow, place, reach) => {
      const words = arrow.data.handles.textBox
      return isNearShaft(element, arrow, place, reach) || (words !== undefined && this.getHandleNearImagePoint(element, arrow, place, reach) === words)
    }
  }
}
