/** The planes in which doctors view a body, and which side of the patient lies at which edge of a view. */
import type { Vector3 } from '../images/instance-record.ts'
import { dot, minus } from './vectors.ts'
import { centredIn, fittingHeight, movedTo, rightOf, type ViewCamera } from './view-camera.ts'
import type { VolumeGrid } from './volume-grid.ts'

type BodyPlane = 'axial' | 'sagittal' | 'coronal'

/** The width of a view divided by its height. */
type Aspect = number

/**
 * Axial planes are seen from the feet, sagittal ones from the patient's left and coronal ones from the front, so that
 * the patient's right and front are on the left of the view.
 */
const STANDARD: Readonly<Record<BodyPlane, Pick<ViewCamera, 'normal' | 'up'>>> = {
  axial: { normal: [0, 0, -1], up: [0, -1, 0] },
  sagittal: { normal: [1, 0, 0], up: [0, 0, 1] },
  coronal: { normal: [0, -1, 0], up: [0, 0, 1] },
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
  const { centre, normal, up, height } = wholeOf(before)
  // Differences that the eye would not see do not count.
  const away = Math.hypot(...minus(centre, camera.centre)) + Math.abs(height - camera.height)
  const isWhole = away < height / 1000 && dot(normal, camera.normal) > 0.9999 && dot(up, camera.up) > 0.9999
  return isWhole ? wholeOf(now) : camera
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

/** The letters for both directions of the patient's x, y and z axes, the positive one first. */
const LETTERS = ['LR', 'PA', 'SI'] as const
/** The sine of 22.5 degrees. A direction that leans further than this towards a second axis is named after both. */
const NAMED_FROM = 0.383

/** Names the side of the patient that the direction points to: "L", or "LA" where it runs aslant. */
function patientSide(direction: Vector3): string {
  return direction
    .map((part, axis) => ({ letter: LETTERS[axis]![part > 0 ? 0 : 1]!, size: Math.abs(part) }))
    .filter(({ size }) => size >= NAMED_FROM)
    .toSorted((a, b) => b.size - a.size)
    .map(({ letter }) => letter)
    .join('')
}

/** Names the side of the patient at each edge of the view. */
export function patientSides({ up, normal }: Pick<ViewCamera, 'up' | 'normal'>): Readonly<Record<'left' | 'right' | 'top' | 'bottom', string>> {
  const right = rightOf({ up, normal })
  const against = ([x, y, z]: Vector3): Vector3 => [-x, -y, -z]
  return { left: patientSide(against(right)), right: patientSide(right), top: patientSide(up), bottom: patientSide(against(up)) }
}
