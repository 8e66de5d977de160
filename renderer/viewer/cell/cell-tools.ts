/** Holds the tool that the left mouse button drives in one cell. */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { DEFAULT_TOOL, setPrimaryTool, type ToolId } from '../../tools/index.ts'
import { linkedViews, withLink } from '../state/linked-views.ts'

export type CellTools = {
  readonly activeTool: StoreApi<ToolId>
  /** Whether the user may be warned of unreliable measurements. Not once he has cleared them, until he draws or chooses a tool again. */
  readonly warns: StoreApi<boolean>
  /** Chooses a tool, which takes the presses that went to the cursor. If the magnifying glass is chosen twice, the usual tool comes back. */
  select(tool: ToolId): void
  /** Chooses a tool, or the one before it if it is chosen already. */
  toggle(tool: ToolId): void
  /** A panel that needs tools of its own borrows the choice while it is open. When it closes, the user's tool comes back. */
  lend(isLent: boolean): void
  isLent(): boolean
  /** Call after the viewport has got new tools, so that they follow the choice. */
  bindAgain(): void
}

/** `earlier` are the tools of the phase that was in the cell before. The new phase goes on with the same tool. */
export function createCellTools(viewportId: string, earlier?: CellTools): CellTools {
  earlier?.lend(false)
  const activeTool = createStore(() => earlier?.activeTool.getState() ?? DEFAULT_TOOL)
  const warns = createStore(() => true)
  const before = new Map<ToolId, ToolId>()
  let beforeLending: ToolId | undefined

  const take = (tool: ToolId) => {
    setPrimaryTool(tool, viewportId)
    activeTool.setState(tool, true)
    warns.setState(true, true)
  }
  const select = (tool: ToolId) => {
    take(tool === 'magnify' && activeTool.getState() === tool ? DEFAULT_TOOL : tool)
    // The point stays in sight, since it often is what the tool is for.
    linkedViews.setState((views) => (views.cursor ? { ...withLink(views, 'cursor', false), point: views.point } : views), true)
  }
  return {
    activeTool,
    warns,
    select,
    toggle(tool) {
      const current = activeTool.getState()
      if (current === tool) return select(before.get(tool) ?? DEFAULT_TOOL)
      before.set(tool, current)
      select(tool)
    },
    lend(isLent) {
      if (isLent) beforeLending ??= activeTool.getState()
      else if (beforeLending) take(beforeLending)
      if (!isLent) beforeLending = undefined
    },
    isLent: () => beforeLending !== undefined,
    bindAgain: () => setPrimaryTool(activeTool.getState(), viewportId),
  }
}
