import type { ToolId } from '../records/tools.ts'

/** What the strip needs to know of the cell that it stands in, and may do with it. */
export type StripCell = {
  readonly viewportId: string
  readonly modality: string | undefined
  readonly activeTool: ToolId
  readonly selectTool: (tool: ToolId) => void
  /** A computed plane stands as the body does: it can be neither turned nor mirrored. */
  readonly isRebuilt: boolean
  readonly isInverted: boolean
  /** Images in colour have no window. */
  readonly hasWindow: boolean
  /** The window, the zoom or the place is not what it was at first. */
  readonly isModified: boolean
  /** Undoes what `isModified` tells of. */
  readonly resetView: () => void
  /** Back to the window that the MR image on screen stores; false when it has none. */
  readonly resetMrWindow: () => boolean
  readonly copyImage: () => Promise<void>
}
