/** The toolkit's tools as a stack viewport has them, and how each is set up. Features add theirs with `provideTool`. */
import {
  AngleTool, ArrowAnnotateTool, BidirectionalTool, CobbAngleTool, LengthTool, PanTool, WindowLevelTool,
  type Types,
} from '@cornerstonejs/tools'
import { DragZoomTool } from './drag-zoom-tool.ts'
import { MagnifierTool } from './magnifier-tool.ts'
import { followClicks } from './quick-clicks.ts'
import { regionTools } from './region-tools.ts'
import { ScaleOverlayTool } from './scale-overlay-tool.ts'
import { SliceScrollTool } from './slice-scroll-tool.ts'
import { StackProbeTool } from './stack-probe-tool.ts'
import { TextLabelTool } from './text-label-tool.ts'
import { keepTextsClose } from './text-places.ts'
import { WindowRegionTool } from './window-region-tool.ts'

/** By the names that their drawings carry. */
const TOOLS = {
  StackScroll: SliceScrollTool,
  WindowLevel: WindowLevelTool,
  Pan: PanTool,
  Zoom: DragZoomTool,
  Magnify: MagnifierTool,
  Length: LengthTool,
  Bidirectional: BidirectionalTool,
  Probe: StackProbeTool,
  WindowLevelRegion: WindowRegionTool,
  Angle: AngleTool,
  CobbAngle: CobbAngleTool,
  Label: TextLabelTool,
  ArrowAnnotate: ArrowAnnotateTool,
  ...regionTools,
}

export type ToolkitToolName = keyof typeof TOOLS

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

/** By the toolkit's name. A tool that the toolkit does not know needs no setting up. */
export function setUpTool(name: string, configuration: ToolDefinition['configuration']): void {
  const known = definitions.get(name)
  if (known) definitions.set(name, { ...known, configuration })
}

export function toolDefinitions(): ReadonlyMap<string, ToolDefinition> {
  return definitions
}

for (const tool of [...Object.values(TOOLS), ScaleOverlayTool]) provideTool({ tool: tool as unknown as ToolClass })
keepTextsClose()
followClicks()
