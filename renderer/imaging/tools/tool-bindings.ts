/** Which tool each mouse button and the wheel drive, given the tool the user chose. */
import { TOOL } from './tool-table.ts'

export type MouseInput = 'left' | 'left+ctrl' | 'left+meta' | 'right' | 'middle' | 'wheel'

/** Tools under which the right button zooms; under all others it sets the window. */
const ZOOM_ON_RIGHT: readonly string[] = [
  TOOL.stackScroll, TOOL.windowLevel, TOOL.windowLevelRegion, TOOL.pan, TOOL.magnify,
]

export function bindingsFor(primaryTool: string): ReadonlyMap<string, readonly MouseInput[]> {
  const bindings = new Map<string, MouseInput[]>()
  const bind = (tool: string, ...inputs: MouseInput[]) => bindings.set(tool, [...(bindings.get(tool) ?? []), ...inputs])
  bind(primaryTool, 'left')
  // The brush erases or fills with these keys held.
  if (primaryTool === TOOL.sliceOutlineBrush) bind(primaryTool, 'left+ctrl', 'left+meta')
  bind(ZOOM_ON_RIGHT.includes(primaryTool) ? TOOL.zoom : TOOL.windowLevel, 'right')
  if (primaryTool !== TOOL.pan) bind(TOOL.pan, 'middle')
  bind(primaryTool === TOOL.zoom ? TOOL.zoom : TOOL.stackScroll, 'wheel')
  return bindings
}
