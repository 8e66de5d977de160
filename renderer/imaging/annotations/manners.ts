/** How each drawing tool of the toolkit goes about it, by the name that its drawings carry. */
type Manner = {
  /** It draws by clicks. With all others a click on an older drawing selects that one. */
  readonly drawsByClicks?: true
  /** It takes hold of its own drawings anywhere: an arrow is moved by its shaft, and an outline is corrected by drawing over it. */
  readonly holdsLines?: true
  /** Its points are the ends of two lines. Those of all others follow each other. */
  readonly inPairs?: true
  /** It also draws a line between the middles of these two. */
  readonly joinsMiddles?: true
  /** Where its figures or words stand if they can. Those of all others stand beside the whole drawing. */
  readonly textAt?: 'vertex' | 'tail'
}

const MANNERS = {
  Label: { drawsByClicks: true },
  Length: {},
  Bidirectional: { inPairs: true },
  Probe: { drawsByClicks: true },
  WindowLevelRegion: {},
  Angle: { drawsByClicks: true, textAt: 'vertex' },
  CobbAngle: { drawsByClicks: true, inPairs: true, joinsMiddles: true, textAt: 'vertex' },
  ArrowAnnotate: { holdsLines: true, textAt: 'tail' },
  RectangleROI: {},
  EllipticalROI: {},
  PlanarFreehandROI: { holdsLines: true },
} as const satisfies Readonly<Record<string, Manner>>

export type DrawingToolName = keyof typeof MANNERS

export const mannerOf = (tool: string | undefined): Manner => MANNERS[tool as DrawingToolName] ?? {}
