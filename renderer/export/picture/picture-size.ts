/** Computes the size of a picture from the size of its cell and the resolution that the user has chosen. */
import type { PictureSize } from '../../imaging/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'

/** All lengths are in pixels of the screen. */
type CellSize = {
  readonly width: number
  readonly height: number
  /** The width of an image pixel. Absent if it is unknown. */
  readonly pixelEdge?: number
}

const MAX_CAPTURE_EDGE = 8192

const SCALES = { viewport: 1, scale50: 0.5, scale100: 1, scale200: 2 } as const
/** The longer and the shorter edge of a video at most. It may stand upright or lie. */
const VIDEO_EDGES = { '1080p': [1920, 1080], '4k': [3840, 2160] } as const

function scaleFor({ width, height, pixelEdge }: CellSize, resolution: CaptureParams['resolution']): number {
  const [longer, shorter] = width < height ? [height, width] : [width, height]
  if (resolution === '1080p' || resolution === '4k') {
    const [mostLonger, mostShorter] = VIDEO_EDGES[resolution]
    return Math.min(1, mostLonger / longer, mostShorter / shorter)
  }
  if (resolution !== 'native') return SCALES[resolution]
  // The picture gets as many pixels as the visible part of the image has.
  return pixelEdge ? Math.min(1 / pixelEdge, MAX_CAPTURE_EDGE / longer) : 1
}

/** Video encoders accept only even edges. The odd row or column is cut off rather than squeezed in. */
const evenEdge = (edge: number) => Math.max(2, 2 * Math.floor(edge / 2 + 1e-6))
const wholeEdge = (edge: number) => Math.max(1, Math.round(edge))

export function pictureSize(cell: CellSize, resolution: CaptureParams['resolution']): PictureSize {
  const scale = scaleFor(cell, resolution)
  const edge = resolution in VIDEO_EDGES ? evenEdge : wholeEdge
  return { width: edge(cell.width * scale), height: edge(cell.height * scale), scale }
}
