/** The planes in which doctors view a body, and which side of the patient lies at which edge of a view. */
import { dot, scaled, type Vector3 } from './vectors.ts'
import { centredIn, fittingHeight, looksAlike, movedTo, rightOf, type ViewCamera } from './view-camera.ts'
import type { VolumeGrid } from './volume-grid.ts'

type BodyPlane = 'axial' | 'sagittal' | 'coronal'

/** The width of a view divided by its height. */
type Aspect = number

/** The sides of the patient, by the letters that views show: left, right, anterior, posterior, superior and inferior. */
export type Side = 'L' | 'R' | 'A' | 'P' | 'S' | 'I'

export const TOWARDS: Readonly<Record<Side, Vector3>> = {
  L: [1, 0, 0], R: [-1, 0, 0], A: [0, -1, 0], P: [0, 1, 0], S: [0, 0, 1], I: [0, 0, -1],
}

/** The directions of a view from a side of the patient. The head is up or, in a view along the body, the front. */
export const seenFrom = (side: Side): Pick<ViewCamera, 'normal' | 'up'> => ({
  normal: TOWARDS[side], up: side === 'S' || side === 'I' ? TOWARDS.A : TOWARDS.S,
})

/** The patient's right and front are on the left of the view. */
const STANDARD: Readonly<Record<BodyPlane, Pick<ViewCamera, 'normal' | 'up'>>> = {
  axial: seenFrom('I'), sagittal: seenFrom('L'), coronal: seenFrom('A'),
}

export function standardCamera(plane: BodyPlane, grid: VolumeGrid, aspect: Aspect): ViewCamera {
  const standard = STANDARD[plane]
  return centredIn(grid, { ...standard, centre: grid.origin, height: fittingHeight(grid, standard, aspect) })
}

/**
 * Adapts a camera to a volume that has grown. Whoever saw the whole volume still does, whoever saw a part of it keeps
 * that part, and both stay on their slice.
 */
export function grownCamera(plane: BodyPlane, before: VolumeGrid, now: VolumeGrid, aspect: Aspect, camera: ViewCamera): ViewCamera {
  const wholeOf = (grid: VolumeGrid) => movedTo(standardCamera(plane, grid, aspect), camera.centre)
  return looksAlike(wholeOf(before), camera) ? wholeOf(now) : camera
}

/** The body plane in which the slices were taken, or the nearest to it. */
export function planeOfSlices({ direction }: VolumeGrid): BodyPlane {
  const across = (plane: BodyPlane) => Math.abs(dot(STANDARD[plane].normal, direction[2]))
  return (Object.keys(STANDARD) as BodyPlane[]).toSorted((a, b) => across(b) - across(a))[0]!
}

/** Adapts a camera to a view that has changed its shape, so that what filled the view still does. */
export function resizedCamera(grid: VolumeGrid, camera: ViewCamera, before: Aspect, after: Aspect): ViewCamera {
  return { ...camera, height: (camera.height * fittingHeight(grid, camera, after)) / fittingHeight(grid, camera, before) }
}

/** The sine of 22.5 degrees. A direction that leans further than this towards a second axis is named after both. */
const NAMED_FROM = 0.383

/** Names the side of the patient that the direction points to: "L", or "LA" where it runs aslant. */
export function patientSide(direction: Vector3): string {
  const share = (side: Side) => dot(TOWARDS[side], direction)
  const sides = (Object.keys(TOWARDS) as Side[]).filter((side) => share(side) >= NAMED_FROM)
  return sides.toSorted((a, b) => share(b) - share(a)).join('')
}

/** The side of the patient at each edge of a picture. */
export type PictureSides = Readonly<Record<'left' | 'right' | 'top' | 'bottom', string>>

/** Names the sides by the directions in the patient that lead to the right edge of the picture and to its upper one. */
export const sidesOfPicture = (right: Vector3, up: Vector3): PictureSides =>
  ({ left: patientSide(scaled(right, -1)), right: patientSide(right), top: patientSide(up), bottom: patientSide(scaled(up, -1)) })

export const patientSides = (camera: Pick<ViewCamera, 'up' | 'normal'>): PictureSides => sidesOfPicture(rightOf(camera), camera.up)
