/** Draws everything on the page anew when the user chooses other colours, widths or text sizes. */
import { redrawAnnotations, setToolStyles, setViewportStyle } from '../../imaging/index.ts'
import { TOOLS, toolOf, type ToolId } from '../records/tools.ts'
import { drawingChoices } from './drawing-choices.ts'
import { toolStyle, viewportStyle, type ViewportKind } from './tool-style.ts'

const kinds = new Map<string, ViewportKind>()

function apply(): void {
  const choices = drawingChoices.getState()
  const tools = (Object.keys(TOOLS) as ToolId[]).map(toolOf).filter(({ colour }) => colour)
  setToolStyles(Object.fromEntries(tools.map(({ toolkit }) => [toolkit, toolStyle(toolkit, choices)])))
  for (const [viewportId, kind] of kinds) setViewportStyle(viewportId, viewportStyle(kind, choices))
  redrawAnnotations()
}

/** The toolkit keeps the style of a viewport under its id, also for a later viewport with the same id. */
export function setViewportKind(viewportId: string, kind: ViewportKind): void {
  if (kinds.get(viewportId) === kind) return
  kinds.set(viewportId, kind)
  setViewportStyle(viewportId, viewportStyle(kind, drawingChoices.getState()))
  redrawAnnotations(viewportId)
}

apply()
drawingChoices.subscribe(apply)
