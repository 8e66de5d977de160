/**
 * The layers that lie on the image of a viewport, such as drawings and texts, and how each gets into a picture of it. A
 * layer must not copy what the page has painted: the image may have changed just before, and the page is painted much
 * later.
 */
import type { Box } from '#shared/geometry/box.ts'

export type PictureContent = {
  readonly measurements: boolean
  readonly labels: boolean
  readonly scale: boolean
  /** The picture must not tell whose it is: it may hold no free text, and nothing from the file that may hold some. */
  readonly isAnonymous: boolean
  /** The size of the texts in the corners, in px of the viewport. */
  readonly textPx?: number
  /** Where letters and texts will lie on the layers, in px of the viewport. Absent where there will be none. */
  readonly covers?: readonly Box[]
}

/**
 * Draws the layer. One unit of the context is one px of the viewport, and its origin is the upper left corner of the
 * viewport.
 */
type Paint = (context: CanvasRenderingContext2D) => void | Promise<void>

const LEVELS = ['image', 'drawings', 'texts'] as const

type PictureLayer = {
  /** What the layer lies on. Only the texts in the corners of the picture lie on top of other texts. */
  readonly above: (typeof LEVELS)[number]
  /** Takes down at once what the layer shows at this moment, and answers how to draw it, which may take time. */
  take(content: PictureContent): Paint | undefined
}

const layers = new Map<string, Set<PictureLayer>>()

/** Answers the function that removes the layer. */
export function addPictureLayer(viewportId: string, layer: PictureLayer): () => void {
  const own = layers.get(viewportId) ?? new Set()
  layers.set(viewportId, own.add(layer))
  return () => void own.delete(layer)
}

/** The layers of a viewport, the lowest first. */
export const pictureLayers = (viewportId: string): readonly PictureLayer[] =>
  [...(layers.get(viewportId) ?? [])].toSorted((a, b) => LEVELS.indexOf(a.above) - LEVELS.indexOf(b.above))
