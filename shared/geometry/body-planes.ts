/** The planes in which doctors look at a body, and which side of it is where in a view. */
import type { Vector3 } from '../images/instance-record.ts'
import { dot, minus } from './vectors.ts'
import { centredIn, fittingHeight, movedTo, rightOf, type ViewCamera, type VolumeGrid } from './view-camera.ts'

type BodyPlane = 'axial' | 'sagittal' | 'coronal'

/** Width divided by height. */
type Aspect = number

/** From the feet, from the patient's left, from the front: the patient's right and front are on the left of the view. */
const STANDARD: Readonly<Record<BodyPlane, Pick<ViewCamera, 'normal' | 'up'>>> = {
  axial: { normal: [0, 0, -1], up: [0, -1, 0] },
  sagittal: { normal: [1, 0, 0], up: [0, 0, 1] },
  coronal: { normal: [0, -1, 0], up: [0, 0, 1] },
}

export function standardCamera(plane: BodyPlane, grid: VolumeGrid, aspect: Aspect): ViewCamera {
  const standard = STANDARD[plane]
  return centredIn(grid, { ...standard, centre: grid.origin, height: fittingHeight(grid, standard, aspect) })
}

/** For a volume of which there is more now. Whoever sees all of it still does, and whoever looks at a part stays there; each on his slice. */
export function grownCamera(plane: BodyPlane, before: VolumeGrid, now: VolumeGrid, aspect: Aspect, camera: ViewCamera): ViewCamera {
  const wholeOf = (grid: VolumeGrid) => movedTo(standardCamera(plane, grid, aspect), camera.centre)
  const { centre, normal, up, height } = wholeOf(before)
  // But for what the eye would not see.
  const away = Math.hypot(...minus(centre, camera.centre)) + Math.abs(height - camera.height)
  const isWhole = away < height / 1000 && dot(normal, camera.normal) > 0.9999 && dot(up, camera.up) > 0.9999
  return isWhole ? wholeOf(now) : camera
}

/** The plane that shows the slices as they were taken, or nearly so. */
export function planeOfSlices({ direction }: VolumeGrid): BodyPlane {
  const across = (plane: BodyPlane) => Math.abs(dot(STANDARD[plane].normal, direction[2]))
  return (Object.keys(STANDARD) as BodyPlane[]).toSorted((a, b) => across(b) - across(a))[0]!
}

/** For a view of another shape: what filled it still does. */
export function resizedCamera(grid: VolumeGrid, camera: ViewCamera, before: Aspect, after: Aspect): ViewCamera {
  return { ...camera, height: (camera.height * fittingHeight(grid, camera, after)) / fittingHeight(grid, camera, before) }
}

/** Along x, y and z of the patient, and against them. */
const LETTERS = ['LR', 'PA', 'SI'] as const
/** The sine of 22.5 degrees: what lies between two directions is called by both. */
const NAMED_FROM = 0.383

/** To which side of the patient the direction points: "L", or "LA" where it runs aslant. */
function patientSide(direction: Vector3): string {
  return direction
    .map((part, axis) => ({ letter: LETTERS[axis]![part > 0 ? 0 : 1]!, size: Math.abs(part) }))
    .filter(({ size }) => size >= NAMED_FROM)
    .toSorted((a, b) => b.size - a.size)
    .map(({ letter }) => letter)
    .join('')
}

/** Of the patient, at each edge of the view. */
export function patientSides({ up, normal }: Pick<ViewCamera, 'up' | 'normal'>): Readonly<Record<'left' | 'right' | 'top' | 'bottom', string>> {
  const right = rightOf({ up, normal })
  const against = ([x, y, z]: Vector3): Vector3 => [-x, -y, -z]
  return { left: patientSide(against(right)), right: patientSide(right), top: patientSide(up), bottom: patientSide(against(up)) }
}
