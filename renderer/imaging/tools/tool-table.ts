/** The toolkit's tools as a stack viewport has them, and how each is set up. Features add theirs with `provideTool`. */
import {
  AngleTool, ArrowAnnotateTool, BidirectionalTool, CobbAngleTool, EllipticalROITool, LabelTool, LengthTool, MagnifyTool,
  PanTool, PlanarFreehandROITool, RectangleROITool, WindowLevelRegionTool,
  WindowLevelTool, ZoomTool, type Types,
} from '@cornerstonejs/tools'
import { ScaleOverlayTool } from './scale-overlay-tool.ts'
import { SliceScrollTool } from './slice-scroll-tool.ts'
import { StackProbeTool } from './stack-probe-tool.ts'

type ToolClass = { new (props?: Types.PublicToolProps): Types.IBaseTool; toolName: string }

type ToolDefinition = {
  readonly tool: ToolClass
  /** Laid over the tool's own defaults, once for each viewport: each has tools of its own. */
  readonly configuration?: (viewportId: string) => Readonly<Record<string, unknown>>
}

const definitions = new Map<string, ToolDefinition>()

/** Adds a tool, or sets one up anew, for every viewport that gets its tools from now on. */
export function provideTool(definition: ToolDefinition): void {
  definitions.set(definition.tool.toolName, definition)
}

export function toolDefinitions(): ReadonlyMap<string, ToolDefinition> {
  return definitions
}

const toolkitTools = [
  SliceScrollTool, WindowLevelTool, PanTool, ZoomTool, MagnifyTool, LengthTool, BidirectionalTool, StackProbeTool,
  WindowLevelRegionTool, AngleTool, CobbAngleTool, LabelTool, RectangleROITool, EllipticalROITool,
]
for (const tool of toolkitTools) provideTool({ tool: tool as unknown as ToolClass })
provideTool({ tool: ScaleOverlayTool as unknown as ToolClass })
provideTool({ tool: ArrowAnnotateTool as unknown as ToolClass, configuration: () => ({ arrowHeadStyle: 'standard' }) })
provideTool({ tool: PlanarFreehandROITool as unknown as ToolClass, configuration: () => ({ allowOpenContours: true }) })
