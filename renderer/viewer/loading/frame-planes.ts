/** Finds the acquired image that lies nearest to a place in the patient. */
import { getInstancePlane, hasValidPlaneGeometry } from '#shared/geometry/slices/slice-plane.ts'
import { liesAlike } from '#shared/geometry/planes.ts'
import { dot, minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { remember } from '#shared/remember.ts'
import { mayShareSpace, type Space } from '#shared/studies/space.ts'
import type { ImageId } from '../../imaging/index.ts'
import type { Beside, PatientPoint } from '../state/place.ts'
import type { StackFrame } from './stack-frames.ts'

type PlacedFrame = {
  readonly imageId: ImageId
  readonly normal: Vector3
  /** How far the plane lies along its normal, in mm. */
  readonly height: number
  readonly space: Space
  /** All images that show this place, in their order. They are a film of it. */
  readonly film: ImageId[]
}

/** The frames that have a place in the patient. This is asked with each slice that the user scrolls. */
const placed = remember((frames: readonly StackFrame[]): ReadonlyMap<ImageId, PlacedFrame> => {
  const found = new Map<ImageId, PlacedFrame>()
  const films = new Map<string, ImageId[]>()
  for (const { imageId, instance } of frames) {
    const plane = hasValidPlaneGeometry(instance) ? getInstancePlane(instance) : undefined
    if (!plane) continue
    const { normal } = plane
    const height = dot(plane.ipp, normal)
    const place = [...normal, height].map((value) => Math.round(value * 10)).join()
    const film = films.get(place) ?? []
    films.set(place, film)
    film.push(imageId)
    found.set(imageId, { imageId, normal, height, space: { frameOfReference: instance.frameOfReferenceUID?.trim(), study: instance.studyInstanceUID }, film })
  }
  return found
})

/** All images, if they show the patient from the front, from the side and from behind. He turns before the viewer, and that is a film, too. */
const turnIn = remember((frames: readonly StackFrame[]): readonly ImageId[] | undefined => {
  const all = [...placed(frames).values()]
  const turns = all.map(({ normal }) => dot(normal, all[0]!.normal))
  return turns.some((turn) => Math.abs(turn) < 0.5) && turns.some((turn) => turn < -0.9) ? all.map(({ imageId }) => imageId) : undefined
})

/** The images that show one place are a film from this number on. Two are rather a slice that was taken again. */
const SHORTEST_FILM = 3

/** How far the film has come that this image belongs to, as a share of it. Undefined if its place is not shown by a film. */
export function momentOf(frames: readonly StackFrame[], shown: ImageId | undefined): number | undefined {
  const film = turnIn(frames) ?? placed(frames).get(shown ?? '')?.film ?? []
  return film.length < SHORTEST_FILM ? undefined : film.indexOf(shown!) / film.length
}

type Sought = {
  readonly point: Vector3
  readonly space: Space
  /** Only images that lie much like a plane with this normal count. */
  readonly normal?: Vector3
  readonly moment?: number
}

/**
 * The image whose plane passes nearest to the point. Of several at that place it is the one at the given moment, or else at the moment
 * that is `shown`: a beating heart would otherwise be thrown back to the beginning of its beat. Images that are `lost` cannot be shown.
 */
function nearest(frames: readonly StackFrame[], { point, space, normal, moment }: Sought, lost: ReadonlySet<ImageId>, shown = ''): ImageId | undefined {
  let least = Infinity
  let found: PlacedFrame | undefined
  for (const frame of placed(frames).values()) {
    const distance = Math.abs(dot(point, frame.normal) - frame.height)
    if (distance >= least || lost.has(frame.imageId) || !mayShareSpace(frame.space, space)) continue
    if (normal && !liesAlike(frame.normal, normal)) continue
    least = distance
    found = frame
  }
  if (!found) return undefined
  const film = ((moment !== undefined && turnIn(frames)) || found.film).filter((imageId) => !lost.has(imageId))
  const rank = moment === undefined ? placed(frames).get(shown)?.film.indexOf(shown) : Math.round(moment * film.length)
  return film[Math.min(rank ?? 0, film.length - 1)]
}

/** The image whose plane passes nearest to the point. Undefined if the positions cannot be compared. */
export const imageThrough = (frames: readonly StackFrame[], { position, ...space }: PatientPoint, lost: ReadonlySet<ImageId>, shown?: ImageId): ImageId | undefined =>
  nearest(frames, { point: position, space }, lost, shown)

/** The image to be seen beside that of another cell. Undefined if none lies like it. */
export const imageBeside = (frames: readonly StackFrame[], { ipp, normal, moment, ...space }: Beside, lost: ReadonlySet<ImageId>, shown?: ImageId): ImageId | undefined =>
  nearest(frames, { point: ipp, space, normal, moment }, lost, shown)

/** Whether a place lies within the slice that this image shows, and no other image lies nearer to it. */
export function holdsPlace(frames: readonly StackFrame[], shown: ImageId | undefined, place: Beside): boolean {
  const instance = frames.find(({ imageId }) => imageId === shown)?.instance
  const plane = instance && getInstancePlane(instance)
  // Of most slices this is known at once. To look among all images takes a while in a long series.
  if (!plane || Math.abs(dot(minus(place.ipp, plane.ipp), plane.normal)) > (instance.sliceThickness ?? 0) / 2) return false
  return imageBeside(frames, place, new Set(), shown) === shown
}

/** The image of other frames that shows the place of this one, or the nearest to it. */
export function imageAtPlaceOf(frames: readonly StackFrame[], { instance }: StackFrame): ImageId | undefined {
  const plane = getInstancePlane(instance)
  return plane && imageBeside(frames, plane, new Set())
}
