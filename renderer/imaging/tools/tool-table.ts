/** The toolkit's tools for a stack viewport, and how each is set up. Features add their own with `provideTool`. */
import {
  AngleTool, BidirectionalTool, CobbAngleTool, LengthTool, PanTool,
  type Types,
} from '@cornerstonejs/tools'
import { OwnArrowTool } from './arrow-tool.ts'
import { DragZoomTool } from './drag-zoom-tool.ts'
import { MagnifierTool } from './magnifier-tool.ts'
import type { DrawingToolName } from '../annotations/manners.ts'
import { followPresses } from '../annotations/presses.ts'
import { followTouches } from '../input/touches.ts'
import { followIdleClicks } from '../input/idle-clicks.ts'
import { followOtherButtons } from '../input/other-buttons.ts'
import { OwnEllipseTool, OwnOutlineTool, OwnRectangleTool } from './region-tools.ts'
import { ScaleOverlayTool } from './scale-overlay-tool.ts'
import { SliceScrollTool } from './slice-scroll-tool.ts'
import { TextLabelTool } from './text-label-tool.ts'
import { ValueProbeTool } from './value-probe-tool.ts'
import { WindowDragTool } from './window-drag-tool.ts'
import { keepTextsStill } from '../texts/text-pass.ts'
import { keepTextsClose } from '../texts/tool-texts.ts'
import { WindowRegionTool } from './window-region-tool.ts'

type ToolClass = { new (...props: never[]): Types.IBaseTool; toolName: string }

const VIEW_TOOLS = { StackScroll: SliceScrollTool, WindowLevel: WindowDragTool, Pan: PanTool, Zoom: DragZoomTool, Magnify: MagnifierTool }

/** By the names that the toolkit gives to their drawings. */
const DRAWING_TOOLS = {
  // Labels stand where the user has put them. They are drawn first, so that the texts of measurements make way.
  Label: TextLabelTool,
  Length: LengthTool,
  Bidirectional: BidirectionalTool,
  Probe: ValueProbeTool,
  WindowLevelRegion: WindowRegionTool,
  Angle: AngleTool,
  CobbAngle: CobbAngleTool,
  ArrowAnnotate: OwnArrowTool,
  RectangleROI: OwnRectangleTool,
  EllipticalROI: OwnEllipseTool,
  PlanarFreehandROI: OwnOutlineTool,
} satisfies Readonly<Record<DrawingToolName, ToolClass>>

export type ToolkitToolName = keyof typeof VIEW_TOOLS | DrawingToolName

type ToolDefinition = {
  readonly tool: ToolClass
  /** Settings on top of the tool's defaults. The function is called once for each viewport, since each has tools of its own. */
  readonly configuration?: (viewportId: string) => Readonly<Record<string, unknown>>
}

const definitions = new Map<string, ToolDefinition>()

/** Adds a tool, or replaces its set-up, for every viewport that gets its tools from now on. */
export function provideTool(definition: ToolDefinition): void {
  definitions.set(definition.tool.toolName, definition)
}

/** Changes the settings of a tool, by the toolkit's name. A tool that is not in the table needs none. */
export function setUpTool(name: string, configuration: ToolDefinition['configuration']): void {
  const known = definitions.get(name)
  if (known) definitions.set(name, { ...known, configuration })
}

export function toolDefinitions(): ReadonlyMap<string, ToolDefinition> {
  return definitions
}

for (const tool of [...Object.values(VIEW_TOOLS), ...Object.values(DRAWING_TOOLS), ScaleOverlayTool]) provideTool({ tool })
keepTextsClose()
keepTextsStill()
followPresses()
followTouches()
followOtherButtons()
followIdleClicks()
