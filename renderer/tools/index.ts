/** The tools of a cell and what they draw. */
export { setPrimaryTool } from './tool-bindings.ts'
export { toolHint } from './tool-hint.ts'
export { DEFAULT_TOOL, toolOf, toolOfAnnotation, TOOLS, type ToolId } from './tools.ts'
