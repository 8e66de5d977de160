/** Where the three planes stand in the patient, and how they are moved. What is shown follows from it alone. */
import { along, cross, dot, minus } from '#shared/geometry/vectors.ts'
import { fittingHeight, middleOf, rightOf, type ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Vector3 } from '#shared/instance-record.ts'
import type { Plane, SeriesVolume } from '../../imaging/index.ts'

export const PLANES = ['axial', 'sagittal', 'coronal'] as const satisfies readonly Plane[]

/** On the plane. */
export type PlaneCamera = ViewCamera

export type PlaneCameras = Readonly<Record<Plane, PlaneCamera>>

/** Width divided by height. */
type Aspect = number

/** From the feet, from the patient's left, from the front: the patient's right and front are on the left of the view. */
const STANDARD: Readonly<Record<Plane, Pick<PlaneCamera, 'normal' | 'up'>>> = {
  axial: { normal: [0, 0, -1], up: [0, -1, 0] },
  sagittal: { normal: [1, 0, 0], up: [0, 0, 1] },
  coronal: { normal: [0, -1, 0], up: [0, 0, 1] },
}

type Grid = SeriesVolume['grid']

/** The point itself, or the nearest one that lies in the volume: through it, a plane always has something to show. */
export function nearestInVolume({ origin, spacing, direction, columns, rows, slices }: Grid, point: Vector3): Vector3 {
  const away = minus(point, origin)
  const part = (count: number, axis: 0 | 1 | 2) =>
    [Math.min((count - 1) * spacing[axis], Math.max(0, dot(away, direction[axis]))), direction[axis]] as const
  return along(origin, part(columns, 0), part(rows, 1), part(slices, 2))
}

export function standardCamera(plane: Plane, grid: Grid, aspect: Aspect): PlaneCamera {
  const standard = STANDARD[plane]
  return { ...standard, centre: middleOf(grid), height: fittingHeight(grid, standard, aspect) }
}

/** For a view of another shape: what filled it still does. */
export function resizedCamera(grid: Grid, camera: PlaneCamera, before: Aspect, after: Aspect): PlaneCamera {
  return { ...camera, height: (camera.height * fittingHeight(grid, camera, after)) / fittingHeight(grid, camera, before) }
}

/** The point of the plane that is nearest to another. */
export function movedOnto({ centre, normal }: PlaneCamera, point: Vector3): Vector3 {
  return along(point, [dot(minus(centre, point), normal), normal])
}

/** Moves the plane to the point and leaves the view as it is. */
export function movedTo(camera: PlaneCamera, point: Vector3): PlaneCamera {
  return { ...camera, centre: along(camera.centre, [dot(minus(point, camera.centre), camera.normal), camera.normal]) }
}

/** The point that all three planes pass through. They always stand across each other: whatever turns one turns another. */
export function crossingOf(cameras: PlaneCameras): Vector3 {
  const [a, b, c] = PLANES.map((plane) => cameras[plane]) as [PlaneCamera, PlaneCamera, PlaneCamera]
  const volume = dot(a.normal, cross(b.normal, c.normal))
  const part = (of: PlaneCamera, first: PlaneCamera, second: PlaneCamera) =>
    [dot(of.centre, of.normal) / volume, cross(first.normal, second.normal)] as const
  return along([0, 0, 0], part(a, b, c), part(b, c, a), part(c, a, b))
}

/** Of the view's height, between the point and the edge that it would have left. */
const MARGIN = 0.03

/** Pans the view just as far as it takes to have the point in sight. */
export function keptInSight(camera: PlaneCamera, point: Vector3, aspect: Aspect): PlaneCamera {
  const away = minus(point, camera.centre)
  const { up, height } = camera
  const beyond = (direction: Vector3, reach: number) => {
    const distance = dot(away, direction)
    return Math.abs(distance) <= reach ? 0 : distance - Math.sign(distance) * (reach - MARGIN * height)
  }
  const [right, upwards] = [beyond(rightOf(camera), (height * aspect) / 2), beyond(up, height / 2)]
  return right === 0 && upwards === 0 ? camera : { ...camera, centre: along(camera.centre, [right, rightOf(camera)], [upwards, up]) }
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
export function patientSides({ up, normal }: PlaneCamera): Readonly<Record<'left' | 'right' | 'top' | 'bottom', string>> {
  const right = rightOf({ up, normal })
  const against = ([x, y, z]: Vector3): Vector3 => [-x, -y, -z]
  return { left: patientSide(against(right)), right: patientSide(right), top: patientSide(up), bottom: patientSide(against(up)) }
}
