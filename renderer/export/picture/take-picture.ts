/** The picture of a cell: its image, what is drawn on it and the texts, as far as they are wanted. */
import {
  drawImage, pictureLayers, pixelEdgeOnScreen, scaleRoomOnRight, sizeOnScreen, type PictureContent, type PictureSize,
} from '../../imaging/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { drawCornerTexts } from './corner-texts.ts'
import { pictureSize } from './picture-size.ts'

/** Nothing when the cell shows no image. */
export function sizeFor({ viewportId, resolution }: Pick<CaptureParams, 'viewportId' | 'resolution'>): PictureSize | undefined {
  const cell = sizeOnScreen(viewportId)
  return cell && pictureSize({ ...cell, pixelEdge: pixelEdgeOnScreen(viewportId) }, resolution)
}

/** Nothing when the cell shows no image. Whatever changes there meanwhile changes nothing in the picture. */
export async function takePicture(params: CaptureParams, size = sizeFor(params)): Promise<ImageData | undefined> {
  const { viewportId, anonymize, overlayContext } = params
  const image = size && drawImage(viewportId, size)
  const context = image?.canvas.getContext('2d')
  if (!context) return undefined
  const content: PictureContent = {
    measurements: params.includeMeasurements,
    labels: params.includeLabels,
    scale: params.includeScaleOverlay,
    isAnonymous: anonymize,
  }
  const layers = pictureLayers(viewportId).map(({ above, take }) => ({ isAboveTexts: above === 'texts', paint: take(content) }))

  const paint = async (isAboveTexts: boolean) => {
    context.save()
    context.setTransform(image!.fromViewport)
    for (const layer of layers) if (layer.isAboveTexts === isAboveTexts) await layer.paint?.(context)
    context.restore()
  }
  await paint(false)
  if (params.includeViewerOverlays) {
    const scale = image!.fromViewport.a
    const scaleRoom = params.includeScaleOverlay ? scaleRoomOnRight(context.canvas.width / scale) * scale : 0
    drawCornerTexts(context, { about: overlayContext, anonymize, scaleRoom })
  }
  await paint(true)
  const pixels = context.getImageData(0, 0, context.canvas.width, context.canvas.height)
  // Where the graphics process has died on the way, nothing is left of the image, and nothing else tells of it yet.
  const isWhole = pixels.data[3] === 255
  return isWhole ? pixels : undefined
}
