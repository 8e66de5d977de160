/** Which tool the left mouse button drives in one cell. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { DEFAULT_TOOL, setPrimaryTool, type ToolId } from '../../tools/index.ts'

export type CellTools = {
  readonly activeTool: StoreApi<ToolId>
  /** Choosing the magnifying glass again puts it away. */
  select(tool: ToolId): void
  /** A second press returns to the tool from before. */
  toggle(tool: ToolId): void
  /** While another's panel is open it may choose tools; afterwards the tool from before is back. */
  lend(isLent: boolean): void
  /** After the viewport got new tools: the choice stays. */
  bindAgain(): void
}

/** `earlier` are those of the series' phase that makes way: they go on with its tool. */
export function createCellTools(viewportId: string, earlier?: CellTools): CellTools {
  earlier?.lend(false)
  const activeTool = createStore(() => earlier?.activeTool.getState() ?? DEFAULT_TOOL)
  const before = new Map<ToolId, ToolId>()
  let beforeLending: ToolId | undefined

  const select = (tool: ToolId) => {
    const next = tool === 'magnify' && activeTool.getState() === tool ? DEFAULT_TOOL : tool
    setPrimaryTool(next, viewportId)
    activeTool.setState(next, true)
  }
  return {
    activeTool,
    select,
    toggle(tool) {
      const current = activeTool.getState()
      if (current === tool) return select(before.get(tool) ?? DEFAULT_TOOL)
      before.set(tool, current)
      select(tool)
    },
    lend(isLent) {
      if (isLent) beforeLending ??= activeTool.getState()
      else if (beforeLending) select(beforeLending)
      if (!isLent) beforeLending = undefined
    },
    bindAgain: () => setPrimaryTool(activeTool.getState(), viewportId),
  }
}
