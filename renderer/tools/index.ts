/** The tools of a cell and what they draw. */
export { beginEdit, clearDrawings, followDrawings, selectedDrawings, type DrawingListener } from './drawings/drawings.ts'
export { noteSeriesShown, noteSourceClosed } from './drawings/shown-series.ts'
export { redoDrawing, undoDrawing, useHistory, useHistoryKeys } from './drawings/use-history.ts'
export { setPrimaryTool } from './records/tool-bindings.ts'
export { toolHint } from './records/tool-hint.ts'
export { toolKeys } from './records/tool-keys.ts'
export { DEFAULT_TOOL, toolOf, TOOLS, type ToolId } from './records/tools.ts'
