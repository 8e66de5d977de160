import { bindTools, dropHalfDrawn, type MouseInput } from '../../imaging/index.ts'
import { toolOf, TOOLS, type ToolId } from './tools.ts'

/** Which tool each mouse button and the wheel drive, given the tool the user chose. */
export function bindingsFor(chosen: ToolId): ReadonlyMap<string, readonly MouseInput[]> {
  const bindings = new Map<string, MouseInput[]>()
  const bind = (tool: ToolId, ...inputs: MouseInput[]) => {
    const name = TOOLS[tool].toolkit
    bindings.set(name, [...(bindings.get(name) ?? []), ...inputs])
  }
  bind(chosen, 'left')
  bind(toolOf(chosen).zoomsOnRight ? 'zoom' : 'windowLevel', 'right')
  // Also with the same tool on the left: the hand that is used to it need not learn anew.
  bind('pan', 'middle')
  bind(chosen === 'zoom' ? 'zoom' : 'scroll', 'wheel')
  return bindings
}

export function setPrimaryTool(chosen: ToolId, viewportId: string): void {
  // Or the next click would finish an angle that was begun, whatever it is meant for.
  dropHalfDrawn(viewportId)
  bindTools(viewportId, bindingsFor(chosen))
}
