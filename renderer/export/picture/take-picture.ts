/** Takes a picture of a cell: the image, and on it drawings, scale and texts as far as the user wants them. */
import type { Box } from '#shared/geometry/box.ts'
import { isUltrasound } from '#shared/images/modality.ts'
import {
  drawImage, pictureLayers, pixelEdgeOnScreen, SCALE_ROOM_PX, scaleRoomOnRight, sizeOnScreen, type ImagePicture, type PictureContent, type PictureSize,
} from '../../imaging/index.ts'
import { buildViewportOverlayLines, isMirroredUnseen, sidesInCell } from '../../viewer/index.ts'
import { i18n } from '../../ui/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { cornerTextSize, placeCornerTexts } from './corner-texts.ts'
import { drawBelowName } from './name-above.ts'
import { pictureSize } from './picture-size.ts'
import { placeSideLetters, type TextBox } from './side-letters.ts'

/** How large the picture of a cell becomes. Answers undefined when the cell shows no image. */
export function sizeFor({ viewportId, resolution }: Pick<CaptureParams, 'viewportId' | 'resolution'>): PictureSize | undefined {
  const cell = sizeOnScreen(viewportId)
  return cell && pictureSize({ ...cell, pixelEdge: pixelEdgeOnScreen(viewportId) }, resolution)
}

function drawCell({ viewportId, anonymize, includeViewerOverlays, overlayContext }: CaptureParams, size: PictureSize): ImagePicture | undefined {
  const { patient } = buildViewportOverlayLines(overlayContext, { anonymize, includePatientOnImage: true }, i18n.getFixedT(null, 'viewer'))
  const isNamedAbove = includeViewerOverlays && isUltrasound(overlayContext.modality) && patient.length > 0
  return isNamedAbove ? drawBelowName(viewportId, size, patient) : drawImage(viewportId, size)
}

/** The texts and letters that lie on the picture. `covers` says where, in px of the viewport, so that they hide no figure of a drawing. */
function placeTexts(context: CanvasRenderingContext2D, params: CaptureParams, fromViewport: DOMMatrix) {
  const { viewportId, anonymize, overlayContext, includeScaleOverlay } = params
  const { width, height } = context.canvas
  const scale = fromViewport.a
  const scaleHeight = includeScaleOverlay ? SCALE_ROOM_PX * scale : 0
  const onRight = scaleRoomOnRight(includeScaleOverlay ? width / scale : Infinity)
  const corners = isUltrasound(overlayContext.modality)
    ? { boxes: [{ left: 0, right: width, top: 0, bottom: fromViewport.f }], draw() {} }
    : placeCornerTexts(context, { about: overlayContext, anonymize, scaleRoom: { width: onRight.width * scale, height: onRight.height * scale } })
  const sides = sidesInCell(viewportId) ?? (isMirroredUnseen(viewportId) ? { top: i18n.t('viewer:overlays.mirrored') } : undefined)
  // At the foot of an ultrasound image, the machine has written the organ and its sizes.
  const atFoot = isUltrasound(overlayContext.modality) && { bottom: '' }
  const letters = sides && placeSideLetters(context, { ...sides, ...atFoot }, { texts: corners.boxes, scaleRoom: scaleHeight })
  const scaleBox: TextBox = { left: 0, right: width, top: height - scaleHeight, bottom: height }
  const toViewport = fromViewport.inverse()
  const covers = [...corners.boxes, ...(letters?.boxes ?? []), scaleBox].map(({ left, right, top, bottom }): Box => {
    const { x, y } = toViewport.transformPoint({ x: left, y: top })
    return { x, y, width: (right - left) / scale, height: (bottom - top) / scale }
  })
  const draw = () => {
    corners.draw()
    letters?.draw()
  }
  return { covers, draw }
}

/**
 * Answers undefined when the cell shows no image. The content is fixed at the start, so that changes in the cell do not
 * get into the picture. `image` is what the drawings and texts are put on.
 */
export async function takePicture(
  params: CaptureParams,
  size = sizeFor(params),
  image: ImagePicture | undefined = size && drawCell(params, size),
): Promise<ImageData | undefined> {
  const { viewportId, anonymize } = params
  const context = image?.canvas.getContext('2d')
  if (!context) return undefined
  const texts = params.includeViewerOverlays ? placeTexts(context, params, image!.fromViewport) : undefined
  const content: PictureContent = {
    measurements: params.includeMeasurements,
    labels: params.includeLabels,
    scale: params.includeScaleOverlay,
    isAnonymous: anonymize,
    covers: texts?.covers,
    textPx: cornerTextSize(context.canvas.width) / image!.fromViewport.a,
  }
  const layers = pictureLayers(viewportId).map(({ above, take }) => ({ isAboveTexts: above === 'texts', paint: take(content) }))

  const paint = async (isAboveTexts: boolean) => {
    context.save()
    context.setTransform(image!.fromViewport)
    for (const layer of layers) if (layer.isAboveTexts === isAboveTexts) await layer.paint?.(context)
    context.restore()
  }
  await paint(false)
  texts?.draw()
  await paint(true)
  const pixels = context.getImageData(0, 0, context.canvas.width, context.canvas.height)
  // If the graphics process has crashed meanwhile, the picture is empty, and this is the first place to notice it. The
  // pixels of a whole picture are opaque.
  const isWhole = pixels.data[3] === 255 && pixels.data.at(-1) === 255
  return isWhole ? pixels : undefined
}
