/** Lets every drawing of the page follow the user's choices. */
import { redrawAnnotations, setToolStyles, setViewportStyle } from '../../imaging/index.ts'
import { TOOLS, toolOf, type ToolId } from '../records/tools.ts'
import { drawingChoices } from './drawing-choices.ts'
import { toolStyle, viewportStyle, type ViewportLook } from './tool-style.ts'

const looks = new Map<string, ViewportLook>()

function apply(): void {
  const choices = drawingChoices.getState()
  const tools = (Object.keys(TOOLS) as ToolId[]).map(toolOf).filter(({ colour }) => colour)
  setToolStyles(Object.fromEntries(tools.map(({ toolkit }) => [toolkit, toolStyle(toolkit, choices)])))
  for (const [viewportId, look] of looks) setViewportStyle(viewportId, viewportStyle(look, choices))
  redrawAnnotations()
}

/** A viewport that comes back under its id has the look that it had. */
export function setViewportLook(viewportId: string, look: ViewportLook): void {
  if (looks.get(viewportId) === look) return
  looks.set(viewportId, look)
  setViewportStyle(viewportId, viewportStyle(look, drawingChoices.getState()))
  redrawAnnotations(viewportId)
}

apply()
drawingChoices.subscribe(apply)
