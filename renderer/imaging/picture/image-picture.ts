/**
 * Draws the image of a viewport once more for a picture of any size, with the window, camera and colours that it has on
 * screen. What is on screen stays untouched. No animation frame is needed, since hidden windows get none.
 */
import { getEnabledElementByViewportId, type Types } from '@cornerstonejs/core'
import { distanceInView, type Point } from '#shared/geometry/view-place.ts'
import { cellView } from '../stack/cell-view.ts'

export type PictureSize = {
  readonly width: number
  readonly height: number
  /** How many pixels of the picture one pixel of the screen takes. */
  readonly scale: number
  /** What lies in the middle of the picture, in px of the viewport. Without it, picture and screen have the same middle. */
  readonly middle?: Point
}

export type ImagePicture = {
  readonly canvas: HTMLCanvasElement
  /** Converts px of the viewport to pixels of the picture. */
  readonly fromViewport: DOMMatrix
}

/** The toolkit draws all viewports of an engine in one hidden window, each in its lower left corner. */
type SharedWindow = Types.VtkOffscreenMultiRenderWindow
type Renderer = ReturnType<SharedWindow['getRenderer']>

const pixelRatio = () => window.devicePixelRatio || 1

/** The size of the viewport in pixels of the screen. Absent while the viewport shows nothing. */
export function sizeOnScreen(viewportId: string): Pick<PictureSize, 'width' | 'height'> | undefined {
  const { sWidth: width = 0, sHeight: height = 0 } = getEnabledElementByViewportId(viewportId)?.viewport ?? {}
  return width > 0 && height > 0 ? { width, height } : undefined
}

/** How many pixels of the screen an image pixel is wide. Absent for a rebuilt plane, which has no image pixels. */
export function pixelEdgeOnScreen(viewportId: string): number | undefined {
  const view = cellView(viewportId)
  const [corner, right] = [view?.placeOfPixel(0, 0), view?.placeOfPixel(1, 0)]
  if (!corner || !right) return undefined
  const edge = distanceInView(corner, right) * pixelRatio()
  return edge > 0 && Number.isFinite(edge) ? edge : undefined
}

/**
 * How far to shift the image so that its pixels fall on whole pixels of the picture. An image that is shown pixel by
 * pixel would otherwise be blurred by half of one.
 */
function toWholePixel(viewportId: string, fromViewport: DOMMatrix, scale: number): DOMPoint {
  const corner = cellView(viewportId)?.placeOfPixel(0, 0)
  const edge = (pixelEdgeOnScreen(viewportId) ?? 0) * scale
  if (!corner || Math.abs(edge - 1) > 1e-3) return new DOMPoint()
  const { x, y } = fromViewport.transformPoint({ x: corner[0], y: corner[1] })
  return new DOMPoint(Math.round(x) - x, Math.round(y) - y)
}

/**
 * Reads the lower left part of the graphics' canvas. Without a graphics card this is far quicker than drawing that
 * canvas onto another one.
 */
function lowerLeft(context: WebGL2RenderingContext, width: number, height: number): ImageData {
  const rowBytes = width * 4
  const fromBelow = new Uint8Array(height * rowBytes)
  context.bindFramebuffer(context.FRAMEBUFFER, null)
  context.readPixels(0, 0, width, height, context.RGBA, context.UNSIGNED_BYTE, fromBelow)
  const picture = new ImageData(width, height)
  for (let y = 0; y < height; y++) {
    const start = (height - 1 - y) * rowBytes
    picture.data.set(fromBelow.subarray(start, start + rowBytes), y * rowBytes)
  }
  return picture
}

/** Answers undefined when the graphics context is lost, or has no room for so large a picture. */
function drawAt(width: number, height: number, window: SharedWindow, renderer: Renderer): ImageData | undefined {
  const graphics = window.getOpenGLRenderWindow()
  const context: WebGL2RenderingContext = graphics.get3DContext()
  const [ownWidth, ownHeight] = graphics.getSize()
  const [fullWidth, fullHeight] = [Math.max(width, ownWidth), Math.max(height, ownHeight)]
  const isEnlarged = fullWidth > ownWidth || fullHeight > ownHeight
  const edges = renderer.getViewport()
  try {
    if (isEnlarged) graphics.setSize(fullWidth, fullHeight)
    renderer.setViewport(0, 0, width / fullWidth, height / fullHeight)
    for (const each of window.getRenderers()) each.renderer.setDraw(each.renderer === renderer)
    window.getRenderWindow().render()
    renderer.setDraw(false)
    if (context.isContextLost() || context.drawingBufferWidth < fullWidth || context.drawingBufferHeight < fullHeight) return undefined
    return lowerLeft(context, width, height)
  } finally {
    renderer.setViewport(...edges)
    if (isEnlarged) graphics.setSize(ownWidth, ownHeight)
  }
}

/**
 * The most pixels to draw at once; browsers allow about twice as many. A mammogram in its own size has more, and is
 * drawn in strips.
 */
const MOST_PIXELS = 2 ** 24

/** A copy of what a viewport has drawn last, in its size on screen. */
export function pictureOnCanvas(shown: HTMLCanvasElement): ImagePicture {
  const canvas = document.createElement('canvas')
  canvas.width = shown.width
  canvas.height = shown.height
  canvas.getContext('2d', { willReadFrequently: true })!.drawImage(shown, 0, 0)
  return { canvas, fromViewport: new DOMMatrix().scale(pixelRatio()) }
}

/** Draws the image of a viewport in another size. Answers undefined while the viewport shows nothing. */
export function drawImage(viewportId: string, size: PictureSize): ImagePicture | undefined {
  const enabled = getEnabledElementByViewportId(viewportId)
  const own = sizeOnScreen(viewportId)
  const window = own && enabled!.renderingEngine.getOffscreenMultiRenderWindow(viewportId)
  const renderer = window?.getRenderer(viewportId)
  if (!renderer) return undefined
  const { width, height, scale, middle } = size
  const fromViewport = new DOMMatrix()
    .translate((width - own!.width * scale) / 2, (height - own!.height * scale) / 2)
    .scale(scale * pixelRatio())
  const seen = middle && fromViewport.transformPoint({ x: middle[0], y: middle[1] })
  const shift = seen ? new DOMPoint(width / 2 - seen.x, height / 2 - seen.y) : toWholePixel(viewportId, fromViewport, scale)

  const canvas = document.createElement('canvas')
  canvas.width = width
  canvas.height = height
  const context = canvas.getContext('2d', { willReadFrequently: true })!
  const camera = enabled!.viewport['getVtkActiveCamera']()
  const parallelScale = camera.getParallelScale()
  const mostRows = Math.max(1, Math.floor(MOST_PIXELS / width))
  try {
    for (let top = 0; top < height; top += mostRows) {
      const rows = Math.min(mostRows, height - top)
      const aboveMiddle = (height - rows) / 2 - top
      camera.setParallelScale((parallelScale * rows) / scale / own!.height)
      camera.setWindowCenter((-2 * shift.x) / width, (2 * (shift.y + aboveMiddle)) / rows)
      const strip = drawAt(width, rows, window!, renderer)
      if (!strip) return undefined
      context.putImageData(strip, 0, top)
    }
    return { canvas, fromViewport: new DOMMatrix().translate(shift.x, shift.y).multiply(fromViewport) }
  } finally {
    camera.setParallelScale(parallelScale)
    camera.setWindowCenter(0, 0)
  }
}
