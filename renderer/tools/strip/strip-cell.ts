import type { ToolId } from '../records/tools.ts'

/** What the tool strip needs to know of its cell, and may do with it. */
export type StripCell = {
  readonly viewportId: string
  readonly modality: string | undefined
  readonly activeTool: ToolId
  readonly selectTool: (tool: ToolId) => void
  /** Whether the cell shows a rebuilt plane, which can be neither rotated nor mirrored. */
  readonly isRebuilt: boolean
  readonly isInverted: boolean
  /** False for images in colour, which have no window. */
  readonly hasWindow: boolean
  /** Whether the user has changed window or zoom, or moved the image. */
  readonly isModified: boolean
  /** Brings back the window, zoom and position that the image had at first. */
  readonly resetView: () => void
  /** Whether the MR image on screen stores a window. */
  readonly hasStoredWindow: boolean
  /** Sets that window. */
  readonly applyStoredWindow: () => void
  readonly copyImage: () => Promise<void>
  readonly isCopying: boolean
  /** Takes back what the line above the image warns of, since the measurements are gone. */
  readonly clearWarning: () => void
}
