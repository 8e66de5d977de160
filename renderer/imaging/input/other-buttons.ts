/** Only the left button draws. The other buttons set the window, zoom and pan, whatever lies under the pointer or is being drawn. */
import { Enums, state, ToolGroupManager, type Types } from '@cornerstonejs/tools'
import { beginsDrawing } from './press-on-drawing.ts'

type Press = Types.EventTypes.MouseDownEventType

type ViewTool = {
  /** `leavesDrawings` tells whether the next press begins a new drawing, also where it meets an older one. */
  readonly configuration?: { readonly leavesDrawings?: () => boolean }
  preMouseDownCallback?: (event: Press) => boolean
  mouseDragCallback?: (event: Press) => void
}

/** In the toolkit any press takes a drawing under the pointer along. */
export function leaveDrawingsToLeftButton(tool: ViewTool): void {
  const before = tool.preMouseDownCallback
  // A touch has no buttons, and a turn of the wheel sends no event here.
  const isOtherButton = (event: Press) => Number(event.detail.event?.buttons) > 1
  tool.preMouseDownCallback = (event) => before?.call(tool, event) === true || isOtherButton(event) || tool.configuration?.leavesDrawings?.() === true || beginsDrawing(tool, event)
}

function toolOfButton({ viewportId, renderingEngineId, mouseButton }: Press['detail']): ViewTool | undefined {
  const group = ToolGroupManager.getToolGroupForViewport(viewportId, renderingEngineId)
  const bound = Object.keys(group?.toolOptions ?? {}).find((name) => {
    const { mode, bindings = [] } = group?.getToolOptions(name) ?? {}
    return mode === Enums.ToolModes.Active && bindings.some((binding) => Number(binding.mouseButton) === mouseButton)
  })
  return bound === undefined ? undefined : (group?.getToolInstance(bound) as ViewTool | undefined)
}

const { MOUSE_DOWN, MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK } = Enums.Events

/**
 * Lets the other buttons work while a drawing waits for its next click, for as long as the page lives. In the toolkit they
 * would draw on then, and their release would finish the drawing.
 */
export function followOtherButtons(): void {
  for (const type of [MOUSE_DOWN, MOUSE_DRAG, MOUSE_UP, MOUSE_CLICK]) {
    const hear = (event: Event) => {
      const press = event as Press
      if (!state.isInteractingWithTool || press.detail.mouseButton === Number(Enums.MouseBindings.Primary)) return
      event.stopPropagation()
      const tool = toolOfButton(press.detail)
      if (type === MOUSE_DOWN) tool?.preMouseDownCallback?.(press)
      if (type === MOUSE_DRAG) tool?.mouseDragCallback?.(press)
    }
    // The window hears the event on its way to the image, where the tools listen.
    globalThis.window?.addEventListener(type, hear, true)
  }
}
