/** The tools of each viewport. Each has a group of its own in the toolkit, so that cells can hold different tools. */
import { getEnabledElement, type Types as CoreTypes } from '@cornerstonejs/core'
import { addTool, AnnotationTool, ArrowAnnotateTool, Enums, type LengthTool, state, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { cancelDrawing } from '../annotations/annotation-events.ts'
import { redrawAnnotations } from '../annotations/annotations.ts'
import { paintDrawings } from '../annotations/drawing-styles.ts'
import { holdWords } from '../texts/hold-words.ts'
import { drawingAt, FINGER_REACH_PX } from '../input/drawing-at.ts'
import { keepGrip } from '../input/keep-grip.ts'
import { leaveDrawingsToLeftButton } from '../input/other-buttons.ts'
import { areEndsLoose } from '../input/press-on-drawing.ts'
import { ScaleOverlayTool } from './scale-overlay-tool.ts'
import { TextLabelTool } from './text-label-tool.ts'
import { toolDefinitions } from './tool-table.ts'
import { disableViewport, getEnabledViewport, RENDERING_ENGINE_ID } from '../stack/viewports.ts'

const toolGroupIdForViewport = (viewportId: string): string => `${viewportId}-tools`

/** What a tool can be bound to. A single finger does what the left button does. */
export type MouseInput = 'left' | 'right' | 'middle' | 'wheel' | 'two fingers'

const { MouseBindings } = Enums
const TOOLKIT_BINDINGS: Readonly<Record<MouseInput, Types.IToolBinding>> = {
  left: { mouseButton: MouseBindings.Primary },
  right: { mouseButton: MouseBindings.Secondary },
  middle: { mouseButton: MouseBindings.Auxiliary },
  wheel: { mouseButton: MouseBindings.Wheel },
  'two fingers': { numTouchPoints: 2 },
}

const groupOf = (viewportId: string) => ToolGroupManager.getToolGroup(toolGroupIdForViewport(viewportId))

/** Opens the words of an arrow on a double click. The toolkit allows this only while the arrow tool is active. */
function changeWords(event: Event): void {
  // The arrow under the pointer may be the one that is being drawn, and its tool would forget it but go on drawing.
  if (state.isInteractingWithTool) return
  const doubleClick = event as Types.EventTypes.TouchTapEventType
  const arrows = groupOf(doubleClick.detail.viewportId)?.getToolInstance(ArrowAnnotateTool.toolName) as ArrowAnnotateTool | undefined
  arrows?.doubleClickCallback(doubleClick)
}

/**
 * Places a label as soon as the button is up. The toolkit holds a click back for 400 ms, since another one may follow, and the first
 * letters that the user types would choose tools in the meantime. It stops waiting once the pointer moves.
 */
function placeLabel({ currentTarget, button, clientX, clientY }: MouseEvent): void {
  const element = currentTarget as HTMLDivElement
  const viewportId = getEnabledElement(element)?.viewportId
  if (button !== 0 || !viewportId || groupOf(viewportId)?.getActivePrimaryMouseButtonTool() !== TextLabelTool.toolName) return
  const { left, top } = element.getBoundingClientRect()
  if (drawingAt(viewportId, [clientX - left, clientY - top])) return
  // The toolkit hears of the released button after its element does.
  setTimeout(() => {
    for (const moved of [10, 0]) element.dispatchEvent(new MouseEvent('mousemove', { clientX: clientX + moved, clientY }))
  })
}

/**
 * What the toolkit's drawing tools leave to us. They would measure by themselves, slowly and from points that may be old by
 * now, so they only have to believe that they have measured.
 */
function takeOver(tool: AnnotationTool): void {
  const believeMeasured = (annotation: Types.Annotation) => {
    const { cachedStats = {} } = annotation.data as { readonly cachedStats?: Record<string, object> }
    for (const stats of Object.values(cachedStats)) Object.assign(stats, { unit: true, areaUnit: true, angle: true, value: true })
    annotation.invalidated = false
  }
  Object.assign(tool, { _calculateCachedStats: believeMeasured, _throttledCalculateCachedStats: believeMeasured } satisfies Partial<LengthTool>)
  const hold = tool.handleSelectedCallback
  tool.handleSelectedCallback = (press, annotation, handle, by) => {
    if (handle !== annotation.data.handles?.textBox) {
      // A tool that refuses the end answers false, and the hand goes on to do something else.
      const isHeld = (hold.call(tool, press, annotation, handle, by) as unknown) !== false
      if (isHeld && Array.isArray(handle)) keepGrip(press, handle as CoreTypes.Point3)
      return
    }
    press.preventDefault()
    holdWords(press, annotation)
  }
  const find = tool.getHandleNearImagePoint
  tool.getHandleNearImagePoint = (element, annotation, place, reach) => {
    const { handles } = annotation.data
    const words = handles?.textBox
    const look = () => find.call(tool, element, annotation, place, Math.min(reach, FINGER_REACH_PX))
    let found = look()
    // The words stand close to an end, and a finger that means the end may come down on them.
    if (handles && words && found === words) {
      handles.textBox = undefined
      found = look() ?? found
      handles.textBox = words
    }
    // The ring round an end says that the hand can move it.
    if (handles && !areEndsLoose(tool)) handles.activeHandleIndex = null
    return found
  }
  const isNear = tool.isPointNearTool
  tool.isPointNearTool = (element, annotation, place, reach, by) => isNear.call(tool, element, annotation, place, Math.min(reach, FINGER_REACH_PX), by)
}

/** Gives the viewport its tool group with all tools. What is bound to the mouse stays as it is. */
export function attachViewportTools(viewportId: string): void {
  const group = groupOf(viewportId) ?? ToolGroupManager.createToolGroup(toolGroupIdForViewport(viewportId))
  if (!group) throw new Error(`No tool group for viewport ${viewportId}`)
  for (const [name, { tool, configuration }] of toolDefinitions()) {
    if (group.hasTool(name)) continue
    addTool(tool)
    group.addTool(name, configuration?.(viewportId) ?? {})
    const instance = group.getToolInstance(name)
    leaveDrawingsToLeftButton(instance)
    if (instance instanceof AnnotationTool) takeOver(instance)
    // The length tool would undo by itself at the mere press of Z, in addition to the program.
    const { actions } = instance.configuration
    delete actions?.undo
    delete actions?.redo
  }
  if (!group.getViewportIds().includes(viewportId)) group.addViewport(viewportId, RENDERING_ENGINE_ID)
  const element = getEnabledViewport(viewportId)?.element
  element?.addEventListener(Enums.Events.MOUSE_DOUBLE_CLICK, changeWords)
  element?.addEventListener('mouseup', placeLabel)
  paintDrawings(element)
  redrawAnnotations(viewportId)
}

/**
 * Binds tools, by the toolkit's names, to the mouse. The viewport's other tools keep what they have drawn and take no
 * input.
 */
export function bindTools(viewportId: string, bindings: ReadonlyMap<string, readonly MouseInput[]>): void {
  const group = groupOf(viewportId)
  if (!group) return
  for (const name of toolDefinitions().keys()) {
    // The scale bar takes no input, and is switched on and off separately.
    if (name === ScaleOverlayTool.toolName || !group.hasTool(name)) continue
    group.setToolPassive(name, { removeAllBindings: true })
  }
  for (const [name, inputs] of bindings) {
    if (group.hasTool(name)) group.setToolActive(name, { bindings: inputs.map((input) => TOOLKIT_BINDINGS[input]) })
  }
}

export function setViewportScaleOverlayEnabled(viewportId: string, enabled: boolean): void {
  const group = groupOf(viewportId)
  if (!group?.hasTool(ScaleOverlayTool.toolName)) return
  if (enabled) group.setToolEnabled(ScaleOverlayTool.toolName)
  else group.setToolDisabled(ScaleOverlayTool.toolName)
  redrawAnnotations(viewportId)
}

export function destroyViewportToolGroup(viewportId: string): void {
  // Otherwise every tool of the page would wait for the end of this drawing.
  cancelDrawing(viewportId)
  ToolGroupManager.destroyToolGroup(toolGroupIdForViewport(viewportId))
}

/** Removes a cell's viewport and tools, unless the id has meanwhile been given to another element. */
export function disableStackViewportIfBound(viewportId: string, element: HTMLDivElement): void {
  if (getEnabledViewport(viewportId)?.element !== element) return
  destroyViewportToolGroup(viewportId)
  disableViewport(viewportId)
}
