/** With most tools that draw, a movement draws also where it begins on an older drawing. In the toolkit it would change that one instead. */
import { AnnotationTool, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { allAnnotations, type Annotation } from '../annotations/annotations.ts'
import { mannerOf } from '../annotations/manners.ts'
import { isPressedOn } from '../annotations/presses.ts'
import { isByFinger, reachOf } from './drawing-at.ts'

type Press = Types.EventTypes.MouseDownEventType

/** Such a tool changes only what it has drawn itself, most of them by the ends. The label tool takes hold of all drawings, as in the toolkit. */
const drawsEverywhere = (tool: object): tool is AnnotationTool => tool instanceof AnnotationTool && tool.getToolName() !== 'Label'

/** Whether a click on an older drawing selects that one, instead of beginning such a drawing. */
export const doesClickSelect = ({ metadata }: Annotation): boolean => !mannerOf(metadata?.toolName).drawsByClicks

/** Whether the ends of what this tool has drawn can be pulled now. They have a ring then. */
export function areEndsLoose(tool: AnnotationTool): boolean {
  const group = ToolGroupManager.getToolGroup(tool.toolGroupId)
  const chosen = group?.getActivePrimaryMouseButtonTool()
  return chosen === undefined || chosen === tool.getToolName() || !drawsEverywhere(group!.getToolInstance(chosen))
}

/** Whether the tool can take hold of a drawing of its own there. */
function isOnOwn(tool: AnnotationTool, press: Press): boolean {
  const { element, currentPoints: { canvas } } = press.detail
  const own = allAnnotations().filter(({ metadata }) => metadata?.toolName === tool.getToolName())
  return ((tool.filterInteractableAnnotationsForElement(element, own) ?? []) as Annotation[]).some((annotation) => {
    const end = tool.getHandleNearImagePoint(element, annotation, [...canvas], reachOf(press))
    if (end !== undefined && end !== annotation.data.handles?.textBox) return true
    return mannerOf(tool.getToolName()).holdsLines === true && tool.isPointNearTool(element, annotation, [...canvas], reachOf(press), 'mouse')
  })
}

function isForNewDrawing(tool: object, press: Press): boolean {
  if (!drawsEverywhere(tool)) return false
  // The toolkit tells of a click when the button has been released, but of a finger as soon as it comes down.
  if (isByFinger(press) || isPressedOn(press.detail.element)) return !isOnOwn(tool, press)
  // A second value of the same point would only hide the first.
  return mannerOf(tool.getToolName()).drawsByClicks === true && !(tool.getToolName() === 'Probe' && isOnOwn(tool, press))
}

/** Answers whether the press begins a new drawing, whatever it meets. */
export function beginsDrawing(tool: object, press: Press): boolean {
  const begins = isForNewDrawing(tool, press)
  // The toolkit marks what lies under the pointer, and would do so until the new drawing is finished.
  for (const annotation of begins ? allAnnotations() : []) {
    annotation.highlighted = false
    if (annotation.data.handles) annotation.data.handles.activeHandleIndex = null
  }
  return begins
}
