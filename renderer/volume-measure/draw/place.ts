/** Finds the image and the pixel under the pointer, and how far pixels are apart on screen. */
import { distanceInView } from '#shared/geometry/view-place.ts'
import { numberedUid } from '#shared/images/own-uids.ts'
import type { Point2 } from '#shared/lesions/volume-records.ts'
import { headerOfImage, numbersOf, stackView, type ImageId } from '../../imaging/index.ts'
import type { ImageUid } from '../../lesions/index.ts'
import { isCovered } from '../../viewer/index.ts'
import { stackIn, type MeasuredCell } from '../measured/measured-cell.ts'
import { imageOf, type StackImage } from '../measured/stack.ts'

export type Place = {
  readonly uid: ImageUid
  readonly imageId: ImageId
  readonly image: StackImage
  /** In pixels of the image. The place may lie outside of it. */
  readonly at: Point2
}

/** The image on screen. Undefined for a rebuilt plane, since that is no image of the series. */
export function imageOnScreen(cell: MeasuredCell): { readonly uid: ImageUid; readonly imageId: ImageId } | undefined {
  const imageId = isCovered(cell.viewportId) ? undefined : stackView(cell.viewportId)?.imageId()
  const header = imageId && headerOfImage(imageId)
  if (!header) return undefined
  const uid = header.SOPInstanceUID as string | undefined
  const isOwn = stackIn(cell).indices.has(uid ?? '')
  return { uid: isOwn ? uid! : numberedUid(uid, numbersOf(header.InstanceNumber)[0], numbersOf(header.ImagePositionPatient)), imageId }
}

export function placeAt(cell: MeasuredCell, pointer: Pick<PointerEvent, 'clientX' | 'clientY'>): Place | undefined {
  const shown = imageOnScreen(cell)
  const at = stackView(cell.viewportId)?.pixelPlaceAt(pointer)
  const image = shown && imageOf(stackIn(cell), shown.uid)
  return at && image ? { ...shown, image, at } : undefined
}

/** How far two places of an image are apart on screen, in px. While the cell shows none, they are infinitely far apart. */
export function distanceOnScreen({ viewportId }: Pick<MeasuredCell, 'viewportId'>, ...points: readonly [Point2, Point2]): number {
  const [one, other] = points.map((point) => stackView(viewportId)?.placeOfPixel(...point))
  return one && other ? distanceInView(one, other) : Infinity
}
