/**
 * Whatever lies on the image of a viewport says here how it gets into pictures of it. The image may have come on the
 * viewport just now, long before the page is painted again.
 */
export type PictureContent = {
  readonly measurements: boolean
  readonly labels: boolean
  readonly scale: boolean
  /** Nothing may be in the picture that could tell whose it is: no free text, nothing of the file's that may hold some. */
  readonly isAnonymous: boolean
}

/** One unit of the context is one px of the viewport, from its upper left corner on. */
type Paint = (context: CanvasRenderingContext2D) => void | Promise<void>

const LEVELS = ['image', 'drawings', 'texts'] as const

type PictureLayer = {
  /** What it lies on. The texts are those in the corners of the picture. */
  readonly above: (typeof LEVELS)[number]
  /** At this very moment it takes down what there is for the picture; painting it may take time. */
  take(content: PictureContent): Paint | undefined
}

const layers = new Map<string, Set<PictureLayer>>()

/** Answers the function that takes the layer away. */
export function addPictureLayer(viewportId: string, layer: PictureLayer): () => void {
  const own = layers.get(viewportId) ?? new Set()
  layers.set(viewportId, own.add(layer))
  return () => void own.delete(layer)
}

/** From below. */
export const pictureLayers = (viewportId: string): readonly PictureLayer[] =>
  [...(layers.get(viewportId) ?? [])].toSorted((a, b) => LEVELS.indexOf(a.above) - LEVELS.indexOf(b.above))
