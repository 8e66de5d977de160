/** One record for each tool of a cell. Buttons, hints, keys, texts and styles are derived from it. */
import type { ParseKeys } from 'i18next'
import {
  ArrowUpRight, ChevronsUpDown, Circle, Contrast, Crosshair, Move, MoveDiagonal, Pencil, Ruler, ScanSearch, Square,
  Type, type LucideIcon,
} from 'lucide-react'
import type { WorkKind } from '#shared/windows/held-work.ts'
import type { RoiType, UsedFeature } from '../../analytics/index.ts'
import { stackView, type RegionToolName, type ToolkitToolName } from '../../imaging/index.ts'
import type { KeyName } from '../../ui/index.ts'
import { isLineAwaited } from '../calibration/calibrations.ts'
import {
  angleLines, bidirectionalLines, cobbLines, lengthLines, probeLines, regionLines, type Lines,
} from '../texts/measurement-texts.ts'
import { arrowTextCallbacks, labelTextCallbacks } from '../texts/text-request.ts'
import { AngleIcon, CobbIcon } from './tool-icons.tsx'

export type Tool = {
  /** The name of the tool in the imaging toolkit. Each drawing carries the name of the tool that drew it. */
  readonly toolkit: string
  /** The section of the tool strip that offers the tool. */
  readonly section?: 'view' | 'measure' | 'shapes' | 'annotate' | 'draw'
  /** The icon on the tool's button in the strip. A tool without an icon has no button of its own there. */
  readonly icon?: LucideIcon
  /** The name of the key that chooses the tool. The table of keys in `renderer/ui/keys/keys.ts` says what to press. */
  readonly key?: KeyName<'cell'>
  /** The text that says what the mouse does while the tool is chosen. */
  readonly hint?: ParseKeys<'viewer'>
  /** The user chooses one colour for drawings that measure and one for those that mark. This says which the tool takes. */
  readonly colour?: 'measure' | 'markup'
  /** Writes the figures that stand beside each drawing of the tool. */
  readonly lines?: Lines
  /** The settings of the toolkit's tool in one viewport, such as the function that asks the user for a text. */
  readonly setUp?: (viewportId: string) => Readonly<Record<string, unknown>>
  /** Texts stand in a dark box, with a line that leads to the drawing. */
  readonly isBoxed?: true
  /** Results mean little where the file does not say how large a pixel is. */
  readonly inMm?: true
  /** The right mouse button zooms while this tool is chosen. With all other tools it sets the window. */
  readonly zoomsOnRight?: true
  /** As what its drawings are counted before the user leaves them. Set for each tool whose drawings stay on the image. */
  readonly makes?: WorkKind
  /** What the usage statistics count when something was drawn with the tool. */
  readonly feature?: UsedFeature
  /** Set for tools that draw a region, whose values can be counted. */
  readonly region?: RoiType
}

type With<Field extends keyof Tool> = Tool & Required<Pick<Tool, Field>>
type Tools<Kind extends Tool> = Readonly<Record<string, Kind>>

const VIEW_TOOLS = {
  scroll: { toolkit: 'StackScroll', section: 'view', icon: ChevronsUpDown, hint: 'hints.scroll', zoomsOnRight: true },
  windowLevel: { toolkit: 'WindowLevel', section: 'view', icon: Contrast, hint: 'hints.windowLevel', zoomsOnRight: true },
  windowLevelRegion: {
    toolkit: 'WindowLevelRegion', section: 'view', key: 'windowLevelRegion', hint: 'hints.windowLevelRegion', colour: 'markup',
    zoomsOnRight: true, feature: 'region_wl',
  },
  pan: { toolkit: 'Pan', section: 'view', icon: Move, hint: 'hints.pan', zoomsOnRight: true },
  zoom: { toolkit: 'Zoom', section: 'view', hint: 'hints.zoom' },
  magnify: { toolkit: 'Magnify', section: 'view', icon: ScanSearch, hint: 'hints.magnify', zoomsOnRight: true },
} as const satisfies Tools<With<'hint'> & { readonly section: 'view'; readonly toolkit: ToolkitToolName }>

type DrawingTool = With<'icon' | 'hint' | 'colour' | 'makes'> & { readonly toolkit: ToolkitToolName }

const MEASURING_TOOLS = {
  length: {
    toolkit: 'Length', makes: 'lengths', section: 'measure', icon: Ruler, hint: 'hints.length', colour: 'measure', lines: lengthLines, inMm: true,
    setUp: (viewportId) => ({ leavesDrawings: () => isLineAwaited(stackView(viewportId)?.imageId() ?? '') }),
  },
  bidirectional: {
    toolkit: 'Bidirectional', makes: 'lengths', section: 'measure', icon: MoveDiagonal, key: 'bidirectional', hint: 'hints.bidirectional',
    colour: 'measure', lines: bidirectionalLines, inMm: true, feature: 'bidirectional',
  },
  angle: {
    toolkit: 'Angle', makes: 'angles', section: 'measure', icon: AngleIcon, hint: 'hints.angle', colour: 'measure', lines: angleLines, inMm: true,
  },
  probe: {
    toolkit: 'Probe', makes: 'points', section: 'measure', icon: Crosshair, key: 'probe', hint: 'hints.probe', colour: 'measure', lines: probeLines,
    feature: 'probe',
  },
  cobb: {
    toolkit: 'CobbAngle', makes: 'angles', section: 'measure', icon: CobbIcon, hint: 'hints.cobb', colour: 'measure', lines: cobbLines, inMm: true,
  },
} as const satisfies Tools<DrawingTool & With<'lines'> & { readonly section: 'measure' }>

const REGION_TOOLS = {
  rect: {
    toolkit: 'RectangleROI', makes: 'outlines', section: 'shapes', icon: Square, hint: 'hints.rect', colour: 'markup', lines: regionLines,
    region: 'rectangle',
  },
  ellipse: {
    toolkit: 'EllipticalROI', makes: 'outlines', section: 'shapes', icon: Circle, hint: 'hints.ellipse', colour: 'markup', lines: regionLines,
    region: 'ellipse',
  },
  freehand: {
    toolkit: 'PlanarFreehandROI', makes: 'outlines', section: 'draw', icon: Pencil, hint: 'hints.freehand', colour: 'markup', lines: regionLines,
    isBoxed: true, region: 'freehand',
  },
} as const satisfies Tools<DrawingTool & With<'lines' | 'region'> & { readonly section: 'shapes' | 'draw'; readonly toolkit: RegionToolName }>

const WRITING_TOOLS = {
  label: {
    toolkit: 'Label', makes: 'notes', section: 'annotate', icon: Type, hint: 'hints.label', colour: 'markup', setUp: labelTextCallbacks,
    isBoxed: true,
  },
  arrow: {
    toolkit: 'ArrowAnnotate', makes: 'arrows', section: 'annotate', icon: ArrowUpRight, hint: 'hints.arrow', colour: 'markup',
    setUp: (viewportId) => ({ ...arrowTextCallbacks(viewportId), arrowHeadStyle: 'standard' }),
  },
} as const satisfies Tools<DrawingTool & With<'setUp'> & { readonly section: 'annotate' }>

export const TOOLS = {
  ...VIEW_TOOLS,
  ...MEASURING_TOOLS,
  ...REGION_TOOLS,
  ...WRITING_TOOLS,
  /**
   * Lesions are drawn without the toolkit. It has no tool of this name, so that it leaves the left mouse button alone while
   * this one is chosen.
   */
  lesion: { toolkit: 'Lesion' },
} as const satisfies Tools<Tool>

export type ToolId = keyof typeof TOOLS

/** The tools that have a button of their own in the tool strip. */
export type ToolWithButton = { [Id in ToolId]: (typeof TOOLS)[Id] extends { readonly icon: LucideIcon } ? Id : never }[ToolId]

export const DEFAULT_TOOL: ToolId = 'scroll'

export const hasButton = (id: ToolId): id is ToolWithButton => toolOf(id).icon !== undefined

export const toolsIn = (section: Tool['section']): readonly ToolId[] =>
  (Object.keys(TOOLS) as ToolId[]).filter((id) => toolOf(id).section === section)

/** The record of a tool with all its optional fields, which the literal types of `TOOLS` do not have. */
export const toolOf = (id: ToolId): Tool => TOOLS[id]

/** Finds a tool by the name in the toolkit that its drawings carry. */
export const toolOfAnnotation = (toolkitName: string | undefined): Tool | undefined =>
  Object.values<Tool>(TOOLS).find(({ toolkit }) => toolkit === toolkitName)
