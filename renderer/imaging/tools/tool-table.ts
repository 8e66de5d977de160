/** The tools of a stack viewport: which there are, and how each is set up. Features add theirs with `provideTool`. */
import {
  AngleTool, ArrowAnnotateTool, BidirectionalTool, CobbAngleTool, EllipticalROITool, LabelTool, LengthTool, MagnifyTool,
  PanTool, PlanarFreehandROITool, RectangleROITool, WindowLevelRegionTool,
  WindowLevelTool, ZoomTool, type Types,
} from '@cornerstonejs/tools'
import { ScaleOverlayTool } from './scale-overlay-tool.ts'
import { SliceScrollTool } from './slice-scroll-tool.ts'
import { StackProbeTool } from './stack-probe-tool.ts'

/** Tool names as the toolkit, annotations and toolbars know them. */
export const TOOL = {
  stackScroll: 'StackScroll',
  windowLevel: 'WindowLevel',
  pan: 'Pan',
  zoom: 'Zoom',
  magnify: 'Magnify',
  scaleOverlay: 'ScaleOverlay',
  length: 'Length',
  bidirectional: 'Bidirectional',
  probe: 'Probe',
  windowLevelRegion: 'WindowLevelRegion',
  angle: 'Angle',
  cobbAngle: 'CobbAngle',
  label: 'Label',
  rectangle: 'RectangleROI',
  ellipse: 'EllipticalROI',
  arrow: 'ArrowAnnotate',
  freehand: 'PlanarFreehandROI',
  volumeOutline: 'VolumeOutline',
  volumeLivewireOutline: 'VolumeLivewireOutline',
  sliceOutlineBrush: 'SliceOutlineBrush',
} as const

/** They carry the lesions of the volume tool, which outlive the measurements of a cell. */
export const VOLUME_OUTLINE_TOOL_NAMES: readonly string[] = [
  TOOL.volumeOutline, TOOL.volumeLivewireOutline, TOOL.sliceOutlineBrush,
]

type ToolClass = { new (props?: Types.PublicToolProps): Types.IBaseTool; toolName: string }

type ToolDefinition = {
  readonly tool: ToolClass
  /** Laid over the tool's own defaults, once for each viewport. */
  readonly configuration?: () => Readonly<Record<string, unknown>>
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
