/** Finds the acquired image that lies nearest to a place in the patient. */
import { getInstancePlane, hasValidPlaneGeometry } from '#shared/geometry/slices/slice-plane.ts'
import { planesParallel, signedDistanceToPlane } from '#shared/geometry/planes.ts'
import { remember } from '#shared/remember.ts'
import { mayShareSpace, type ImageId } from '../../imaging/index.ts'
import type { PatientPoint, PlacedPlane } from '../state/place.ts'
import type { StackFrame } from './stack-frames.ts'

type PlacedFrame = StackFrame & PlacedPlane

/** The frames that have a place in the patient, each with its plane. */
const placed = remember((frames: readonly StackFrame[]): readonly PlacedFrame[] =>
  frames.flatMap((frame) => {
    const plane = hasValidPlaneGeometry(frame.instance) ? getInstancePlane(frame.instance) : undefined
    return plane ? { ...frame, ...plane, frameOfReference: frame.instance.frameOfReferenceUID?.trim() } : []
  }))

/** The first of equally near images. Those that are `lost` cannot be shown. */
function nearest(frames: readonly PlacedFrame[], distanceOf: (frame: PlacedFrame) => number, lost: ReadonlySet<ImageId>): ImageId | undefined {
  let least = Infinity
  let found: ImageId | undefined
  for (const frame of frames) {
    const distance = Math.abs(distanceOf(frame))
    if (distance >= least || lost.has(frame.imageId)) continue
    least = distance
    found = frame.imageId
  }
  return found
}

const inSpaceOf = ({ frameOfReference }: Pick<PatientPoint, 'frameOfReference'>) => (frame: PlacedFrame) => mayShareSpace(frame.frameOfReference, frameOfReference)

/** The image whose plane passes nearest to the point. Undefined if the positions cannot be compared. */
export function imageThrough(frames: readonly StackFrame[], point: PatientPoint, lost: ReadonlySet<ImageId>): ImageId | undefined {
  return nearest(placed(frames).filter(inSpaceOf(point)), ({ ipp, normal }) => signedDistanceToPlane(point.position, ipp, normal), lost)
}

/** The image nearest to a plane among those that are parallel to it. Undefined if there are none. */
export function imageBeside(frames: readonly StackFrame[], plane: PlacedPlane, lost: ReadonlySet<ImageId>): ImageId | undefined {
  const parallel = placed(frames).filter((frame) => inSpaceOf(plane)(frame) && planesParallel(frame.normal, plane.normal))
  return nearest(parallel, ({ ipp }) => signedDistanceToPlane(ipp, plane.ipp, plane.normal), lost)
}
