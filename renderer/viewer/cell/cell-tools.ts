/** Which tool the left mouse button drives in one cell. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { DEFAULT_PRIMARY_TOOL, setPrimaryTool, TOOL } from '../../imaging/index.ts'

export type CellTools = {
  readonly activeTool: StoreApi<string>
  /** Choosing the magnifying glass again puts it away. */
  select(tool: string): void
  /** A second press returns to the tool from before. */
  toggle(tool: string): void
  /** While another's panel is open it may choose tools; afterwards the tool from before is back. */
  lend(isLent: boolean): void
  /** After the viewport got new tools: the choice stays. */
  bindAgain(): void
}

export function createCellTools(viewportId: string): CellTools {
  const activeTool = createStore(() => DEFAULT_PRIMARY_TOOL)
  const before = new Map<string, string>()
  let beforeLending: string | undefined

  const select = (tool: string) => {
    const next = tool === TOOL.magnify && activeTool.getState() === tool ? DEFAULT_PRIMARY_TOOL : tool
    setPrimaryTool(next, viewportId)
    activeTool.setState(next, true)
  }
  return {
    activeTool,
    select,
    toggle(tool) {
      const current = activeTool.getState()
      if (current === tool) return select(before.get(tool) ?? DEFAULT_PRIMARY_TOOL)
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
