/** Every tool of a stack cell, once. What bars, hints, keys, styles and undo need to know of a tool stands here. */
import type { ParseKeys } from 'i18next'
import {
  ArrowUpRight, ChevronsUpDown, Circle, Contrast, Crosshair, Move, MoveDiagonal, Pencil, Ruler, ScanSearch, Square,
  SquareDashed, Type, type LucideIcon,
} from 'lucide-react'
import type { RoiType, UsedFeature } from '../../analytics/index.ts'
import type { KeyName } from '../../ui/index.ts'
import { AngleIcon, CobbIcon } from './tool-icons.tsx'

type Tool = {
  /** Its name in the imaging toolkit and in the annotations that it draws. */
  readonly toolkit: string
  /** Where it stands in the tool strip; tools without an icon have no button of their own there. */
  readonly section?: 'view' | 'measure' | 'shapes' | 'annotate' | 'draw'
  readonly icon?: LucideIcon
  readonly key?: KeyName<'cell'>
  /** What the mouse does with it. */
  readonly hint?: ParseKeys<'viewer'>
  /** Which of the two colours that the user chooses it draws in. */
  readonly colour?: 'measure' | 'markup'
  /** Without a pixel spacing its results mean little. */
  readonly inMm?: true
  /** The right button zooms while it is chosen; under all other tools it sets the window. */
  readonly zoomsOnRight?: true
  /** What the usage statistics count when something was drawn with it. */
  readonly feature?: UsedFeature
  readonly region?: RoiType
}

export const TOOLS = {
  scroll: { toolkit: 'StackScroll', section: 'view', icon: ChevronsUpDown, hint: 'hints.scroll', zoomsOnRight: true },
  windowLevel: { toolkit: 'WindowLevel', section: 'view', icon: Contrast, hint: 'hints.windowLevel', zoomsOnRight: true },
  windowLevelRegion: {
    toolkit: 'WindowLevelRegion', section: 'view', icon: SquareDashed, key: 'windowLevelRegion', hint: 'hints.windowLevelRegion',
    colour: 'markup', zoomsOnRight: true, feature: 'region_wl',
  },
  pan: { toolkit: 'Pan', section: 'view', icon: Move, hint: 'hints.pan', zoomsOnRight: true },
  zoom: { toolkit: 'Zoom', section: 'view', hint: 'hints.zoom' },
  magnify: { toolkit: 'Magnify', section: 'view', icon: ScanSearch, hint: 'hints.magnify', zoomsOnRight: true },

  length: { toolkit: 'Length', section: 'measure', icon: Ruler, hint: 'hints.length', colour: 'measure', inMm: true },
  bidirectional: {
    toolkit: 'Bidirectional', section: 'measure', icon: MoveDiagonal, key: 'bidirectional', hint: 'hints.bidirectional',
    colour: 'measure', inMm: true, feature: 'bidirectional',
  },
  angle: { toolkit: 'Angle', section: 'measure', icon: AngleIcon, hint: 'hints.angle', colour: 'measure', inMm: true },
  probe: {
    toolkit: 'Probe', section: 'measure', icon: Crosshair, key: 'probe', hint: 'hints.probe', colour: 'measure',
    feature: 'probe',
  },
  cobb: { toolkit: 'CobbAngle', section: 'measure', icon: CobbIcon, hint: 'hints.cobb', colour: 'measure', inMm: true },

  rect: {
    toolkit: 'RectangleROI', section: 'shapes', icon: Square, hint: 'hints.rect', colour: 'markup', region: 'rectangle',
  },
  ellipse: {
    toolkit: 'EllipticalROI', section: 'shapes', icon: Circle, hint: 'hints.ellipse', colour: 'markup', region: 'ellipse',
  },
  label: { toolkit: 'Label', section: 'annotate', icon: Type, hint: 'hints.label', colour: 'markup' },
  arrow: { toolkit: 'ArrowAnnotate', section: 'annotate', icon: ArrowUpRight, hint: 'hints.arrow', colour: 'markup' },
  freehand: {
    toolkit: 'PlanarFreehandROI', section: 'draw', icon: Pencil, hint: 'hints.freehand', colour: 'markup',
    region: 'freehand',
  },

  /** The measurement of volumes draws by itself. The toolkit knows no such tool and leaves the button alone. */
  lesion: { toolkit: 'Lesion' },
} as const satisfies Record<string, Tool>

export type ToolId = keyof typeof TOOLS

export const DEFAULT_TOOL: ToolId = 'scroll'

/** The record with the common type that the table's literal types hide. */
export const toolOf = (id: ToolId): Tool => TOOLS[id]

/** By the name that an annotation carries. */
export const toolOfAnnotation = (toolkitName: string | undefined): Tool | undefined =>
  Object.values<Tool>(TOOLS).find(({ toolkit }) => toolkit === toolkitName)
