/** How large a picture of a cell becomes. */
import type { PictureSize } from '../../imaging/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'

/** In pixels of the screen. */
type CellSize = {
  readonly width: number
  readonly height: number
  /** What the shorter edge of one of the image's pixels takes there; absent where nothing is known of its pixels. */
  readonly pixelEdge?: number
}

const MAX_CAPTURE_EDGE = 8192

const SCALES = { viewport: 1, scale50: 0.5, scale100: 1, scale200: 2 } as const
/** Longer and shorter edge. */
const VIDEO_EDGES = { '1080p': [1920, 1080], '4k': [3840, 2160] } as const

function scaleFor({ width, height, pixelEdge }: CellSize, resolution: CaptureParams['resolution']): number {
  const [longer, shorter] = width < height ? [height, width] : [width, height]
  if (resolution === '1080p' || resolution === '4k') {
    const [mostLonger, mostShorter] = VIDEO_EDGES[resolution]
    return Math.min(1, mostLonger / longer, mostShorter / shorter)
  }
  if (resolution !== 'native') return SCALES[resolution]
  // As many pixels as the image has in the part that is shown.
  return pixelEdge ? Math.min(1 / pixelEdge, MAX_CAPTURE_EDGE / longer) : 1
}

/** Encoders of videos want even edges. What that takes off is cut, not squeezed. */
const evenEdge = (edge: number) => Math.max(2, 2 * Math.floor(edge / 2 + 1e-6))
const wholeEdge = (edge: number) => Math.max(1, Math.round(edge))

export function pictureSize(cell: CellSize, resolution: CaptureParams['resolution']): PictureSize {
  const scale = scaleFor(cell, resolution)
  const edge = resolution in VIDEO_EDGES ? evenEdge : wholeEdge
  return { width: edge(cell.width * scale), height: edge(cell.height * scale), scale }
}
