import { bindTools, dropHalfDrawn, type MouseInput } from '../../imaging/index.ts'
import { toolOf, TOOLS, type ToolId } from './tools.ts'

/** Which tools the mouse buttons and the wheel drive, by their names in the toolkit, while the user has chosen this tool. */
export function bindingsFor(chosen: ToolId): ReadonlyMap<string, readonly MouseInput[]> {
  const bindings = new Map<string, MouseInput[]>()
  const bind = (tool: ToolId, ...inputs: MouseInput[]) => {
    const name = TOOLS[tool].toolkit
    bindings.set(name, [...(bindings.get(name) ?? []), ...inputs])
  }
  bind(chosen, 'left')
  bind(toolOf(chosen).zoomsOnRight ? 'zoom' : 'windowLevel', 'right')
  // The middle button pans with every tool, even with the pan tool on the left button, so that nobody has to learn anew.
  bind('pan', 'middle')
  bind(chosen === 'zoom' ? 'zoom' : 'scroll', 'wheel')
  bind('zoom', 'two fingers')
  return bindings
}

export function setPrimaryTool(chosen: ToolId, viewportId: string): void {
  // If an angle that was begun with the last tool stayed, the next click would finish it, whatever the click is meant for.
  dropHalfDrawn(viewportId)
  bindTools(viewportId, bindingsFor(chosen))
}
