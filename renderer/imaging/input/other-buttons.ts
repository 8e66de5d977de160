/** Only the left button draws. The other buttons set the window, zoom and pan, whatever lies under the pointer or is being drawn. */
import { getEnabledElements } from '@cornerstonejs/core'
import { Enums, state, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { lacksLineOn } from '../annotations/annotation-events.ts'
import { isPressedOn } from '../annotations/presses.ts'
import { beginsDrawing } from './press-on-drawing.ts'

type Press = Types.EventTypes.MouseDownEventType
type Turn = Types.EventTypes.MouseWheelEventType

type ViewTool = {
  /** `leavesDrawings` tells whether the next press begins a new drawing, also where it meets an older one. */
  readonly configuration?: { readonly leavesDrawings?: () => boolean }
  preMouseDownCallback?: (event: Press) => boolean
  mouseDragCallback?: (event: Press) => void
  mouseWheelCallback?: (event: Turn) => void
}

/** In the toolkit any press takes a drawing under the pointer along. */
export function leaveDrawingsToLeftButton(tool: ViewTool): void {
  const before = tool.preMouseDownCallback
  // A touch has no buttons, and a turn of the wheel sends no event here.
  const isOtherButton = (event: Press) => Number(event.detail.event?.buttons) > 1
  tool.preMouseDownCallback = (event) => before?.call(tool, event) === true || isOtherButton(event) || tool.configuration?.leavesDrawings?.() === true || beginsDrawing(tool, event)
}

function toolBoundTo(input: number, { viewportId, renderingEngineId }: Press['detail'] | Turn['detail']): ViewTool | undefined {
  const group = ToolGroupManager.getToolGroupForViewport(viewportId, renderingEngineId)
  const bound = Object.keys(group?.toolOptions ?? {}).find((name) => {
    const { mode, bindings = [] } = group?.getToolOptions(name) ?? {}
    return mode === Enums.ToolModes.Active && bindings.some((binding) => Number(binding.mouseButton) === input)
  })
  return bound === undefined ? undefined : (group?.getToolInstance(bound) as ViewTool | undefined)
}

const { MOUSE_DOWN, MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK, MOUSE_WHEEL } = Enums.Events

/**
 * Scrolls also while a line waits for its end, which is given up as when a key scrolls. In the toolkit a click that has begun one makes the wheel
 * dead in all cells. It stays so while an angle has only its first side: linked cells would scroll along, and a wheel is easily touched unawares.
 * With Ctrl, which a pinch on a touchpad also sends, the wheel does nothing.
 */
function turnWheel(turn: Turn): void {
  const { detail } = turn
  if (!state.isInteractingWithTool || isPressedOn(document.body) || (detail.event as MouseEvent).ctrlKey) return
  if (getEnabledElements().some(({ viewport }) => lacksLineOn(viewport.id))) return
  turn.stopPropagation()
  toolBoundTo(Enums.MouseBindings.Wheel, detail)?.mouseWheelCallback?.(turn)
}

/**
 * Lets the other buttons and the wheel work while a drawing waits for its next click, for as long as the page lives. In the toolkit the buttons
 * would draw on then, and their release would finish the drawing.
 */
export function followOtherButtons(): void {
  for (const type of [MOUSE_DOWN, MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK]) {
    const hear = (event: Event) => {
      const press = event as Press
      if (!state.isInteractingWithTool || press.detail.mouseButton === Number(Enums.MouseBindings.Primary)) return
      event.stopPropagation()
      const tool = toolBoundTo(press.detail.mouseButton, press.detail)
      if (type === MOUSE_DOWN) tool?.preMouseDownCallback?.(press)
      if (type === MOUSE_DRAG) tool?.mouseDragCallback?.(press)
    }
    // The window hears the event on its way to the image, where the tools listen.
    globalThis.window?.addEventListener(type, hear, true)
  }
  globalThis.window?.addEventListener(MOUSE_WHEEL, (event) => turnWheel(event as Turn), true)
}
