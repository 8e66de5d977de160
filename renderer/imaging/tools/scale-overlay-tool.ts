import { BaseVolumeViewport, type Types } from '@cornerstonejs/core'
import { AnnotationDisplayTool, type Types as ToolTypes } from '@cornerstonejs/tools'
import { distanceBetween } from '#shared/geometry/vectors.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import { isUltrasound } from '#shared/images/modality.ts'
import type { ImageId } from '../headers/image-id.ts'
import { headerOfImage } from '../headers/image-header.ts'
import { textOf } from '../headers/header-values.ts'
import { pixelSpacingOfImage } from '../headers/pixel-geometry.ts'
import { imageLike, placesInPatient } from '../measure/target.ts'
import { MOST_OF_WIDTH, scaleLabel, scaleLengthMm } from './scale-length.ts'
import { getStackViewport } from '../stack/viewports.ts'

const TICKS = 10
/** The distance of the scale from the lower edge of the image. Ultrasound machines write their results a little higher. */
const GAP_PX = 5
/** Narrower images have the scale on the right, since the text in their left corner reaches into the middle. Ultrasound has none of ours there, but often sizes on the right. */
const CENTRED_FROM_PX = 560
const LABEL_PX = 54
const SCALE_LABEL_PX = 12
const SVG = 'http://www.w3.org/2000/svg'

/** Answers what the user's own calibration multiplies the lengths on an image by, if there is one. */
type CalibrationFactor = (imageId: ImageId) => number | undefined

/**
 * Replaces the toolkit's scale bar, whose length lags behind the zoom and which is missing from the second series in a
 * cell on.
 */
export class ScaleOverlayTool extends AnnotationDisplayTool {
  static override toolName = 'ScaleOverlay'

  declare configuration: { readonly calibrationFactor?: CalibrationFactor }

  override renderAnnotation({ viewport }: Types.IEnabledElement, drawing: ToolTypes.SVGDrawingHelper): boolean {
    const mmPerPixel = mmPerCanvasPixel(viewport, this.configuration.calibrationFactor)
    if (mmPerPixel === undefined) return false
    const { clientWidth, clientHeight } = viewport.element
    const lengthMm = scaleLengthMm(clientWidth * mmPerPixel)
    const length = lengthMm / mmPerPixel
    const isOnRight = clientWidth < CENTRED_FROM_PX && !isUltrasound(modalityOf(viewport))
    const left = Math.round(isOnRight ? clientWidth - length - LABEL_PX : (clientWidth - length) / 2)
    const bottom = clientHeight - GAP_PX

    const group = groupOf(drawing)
    const shape = `${left} ${bottom} ${length} ${lengthMm}`
    // This is called with each image, and anything that is set again is also painted again.
    if (group.dataset.shape === shape) return true
    group.dataset.shape = shape
    const [edge, bar, label] = group.children
    for (const line of [edge!, bar!]) line.setAttribute('d', barPath(left, bottom, length))
    label!.setAttribute('x', String(left + length + 8))
    label!.setAttribute('y', String(bottom))
    label!.textContent = scaleLabel(lengthMm)
    return true
  }
}

const modalityOf = ({ id }: Types.IEnabledElement['viewport']) => textOf(headerOfImage(getStackViewport(id)?.getCurrentImageId() ?? '')?.Modality)

/** How much the scale takes of the cell's height, in px from the lower edge. */
export const SCALE_ROOM_PX = GAP_PX + SCALE_LABEL_PX

/** How much room the longest scale takes in the lower right corner. */
export const scaleRoomOnRight = (cellWidth: number): Size =>
  cellWidth < CENTRED_FROM_PX ? { width: cellWidth * MOST_OF_WIDTH + LABEL_PX, height: SCALE_ROOM_PX } : { width: 0, height: 0 }

/** Along a row, down a column, and across both ways. */
const WAYS: readonly Types.Point2[] = [[100, 0], [0, 100], [60, 80], [60, -80]]
/** By how much, as a share, a length may differ from that of the scale. */
const SAME_SCALE = 0.01

/**
 * Absent where the file does not say how large a pixel is, and where one scale would not hold for all directions: on the
 * askew planes of a series with a tilted gantry.
 */
function mmPerCanvasPixel(viewport: Types.IEnabledElement['viewport'], calibrationFactor: CalibrationFactor = () => undefined): number | undefined {
  const volumeId = viewport instanceof BaseVolumeViewport ? (viewport.getVolumeId() ?? '') : undefined
  const imageId = (volumeId === undefined ? getStackViewport(viewport.id)?.getCurrentImageId() : imageLike(volumeId)) ?? ''
  const factor = calibrationFactor(imageId) ?? (volumeId !== undefined || pixelSpacingOfImage(imageId) ? 1 : undefined)
  if (!factor) return undefined
  const shown = ([[0, 0], ...WAYS] as Types.Point2[]).map((place) => viewport.canvasToWorld(place))
  const [start, ...ends] = volumeId === undefined ? shown : placesInPatient(volumeId, shown)
  const [mm = NaN, ...others] = ends.map((end) => distanceBetween(start!, end) / 100)
  return mm > 0 && others.every((other) => Math.abs(other / mm - 1) <= SAME_SCALE) ? mm * factor : undefined
}

function barPath(left: number, bottom: number, length: number): string {
  const ticks = Array.from({ length: TICKS + 1 }, (_, tick) => {
    const height = tick % 5 === 0 ? 8 : 4
    return `M${left + (length * tick) / TICKS} ${bottom}v${-height}`
  })
  return `M${left} ${bottom}h${length}${ticks.join('')}`
}

/**
 * Draws a dark edge round the scale, so that it can be read on white. A blurred edge would be painted again, slowly,
 * with each image.
 */
function groupOf(drawing: ToolTypes.SVGDrawingHelper): SVGGElement {
  let group = drawing.getSvgNode('scale') as SVGGElement | undefined
  if (!group) {
    group = document.createElementNS(SVG, 'g')
    // No text of a drawing may stand on it.
    group.dataset.onImage = ''
    group.setAttribute('style', 'fill:none;stroke:#d5dade;stroke-linecap:square')
    const edge = document.createElementNS(SVG, 'path')
    edge.setAttribute('style', 'stroke:#000c;stroke-width:3px')
    const label = document.createElementNS(SVG, 'text')
    label.setAttribute('style', `fill:#d5dade;stroke:#000c;stroke-width:3px;paint-order:stroke;font:${SCALE_LABEL_PX}px system-ui,sans-serif`)
    group.append(edge, document.createElementNS(SVG, 'path'), label)
    drawing.appendNode(group, 'scale')
  }
  drawing.setNodeTouched('scale')
  return group
}
