/** The planes in which doctors view a body, and which side of the patient lies at which edge of a view. */
import { along, dot, minus, scaled, type Vector3 } from './vectors.ts'
import { centredIn, fittingHeight, looksAlike, movedTo, rightOf, type ViewCamera } from './view-camera.ts'
import { middleOf, reachOf, type VolumeGrid } from './volume-grid.ts'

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
 * that part, and both stay on their slice. `way` is how far the tissue that they look at has moved, as it does when the
 * tilt of the slices is corrected.
 */
export function grownCamera(
  plane: BodyPlane, before: VolumeGrid, now: VolumeGrid, aspect: Aspect, camera: ViewCamera, way: Vector3 = [0, 0, 0],
): ViewCamera {
  const wholeOf = (grid: VolumeGrid, point: Vector3) => movedTo(standardCamera(plane, grid, aspect), point)
  const centre = along(camera.centre, [1, way])
  return looksAlike(wholeOf(before, camera.centre), camera) ? wholeOf(now, centre) : { ...camera, centre }
}

/** The body plane in which the slices were taken, or the nearest to it. */
export function planeOfSlices({ direction }: VolumeGrid): BodyPlane {
  const across = (plane: BodyPlane) => Math.abs(dot(STANDARD[plane].normal, direction[2]))
  return (Object.keys(STANDARD) as BodyPlane[]).toSorted((a, b) => across(b) - across(a))[0]!
}

type Look = { readonly camera: ViewCamera; readonly aspect: Aspect }

/** A camera in a view of a certain shape. `chosen` is how the user last zoomed, moved or turned it, perhaps in another shape. */
export type ShapedView = Look & { readonly chosen?: Look }

/** The height of a view of another shape in which all that was in sight still is. What filled the first view fills this one. */
function heightIn(grid: VolumeGrid, { camera, aspect }: Look, after: Aspect): number {
  const { up, centre, height } = camera
  const right = rightOf(camera)
  const zoomed = (height * fittingHeight(grid, camera, after)) / fittingHeight(grid, camera, aspect)
  // The volume may lie beside the middle of the view, which stays where it is.
  const seenAlong = (direction: Vector3, size: number) =>
    Math.min(size, reachOf(grid, direction) + 2 * Math.abs(dot(minus(middleOf(grid), centre), direction)))
  return Math.max(zoomed, seenAlong(up, height), seenAlong(right, height * aspect) / after)
}

/**
 * Adapts a view to its new shape. It follows from what the user chose, and not from the shapes in between: so a view that
 * gets its old shape back looks as before.
 */
export function reshapedView(grid: VolumeGrid, before: ShapedView, camera: ViewCamera, aspect: Aspect): ShapedView {
  const isLeftAlone = looksAlike(movedTo(before.camera, camera.centre), camera)
  const chosen = (isLeftAlone && before.chosen) || { camera, aspect: before.aspect }
  return { camera: { ...camera, height: heightIn(grid, chosen, aspect) }, aspect, chosen }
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
