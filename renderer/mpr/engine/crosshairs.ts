/** Moves and turns the planes about their crossing, which is the one point that all three pass through. */
import { standardCamera } from '#shared/geometry/body-planes.ts'
import { fittingHeight, movedTo, turnedAbout } from '#shared/geometry/view-camera.ts'
import { nearestInVolume } from '#shared/geometry/volume-grid.ts'
import { distanceBetween, type Vector3 } from '#shared/geometry/vectors.ts'
import { redrawAnnotations, type Plane } from '../../imaging/index.ts'
import { crossingOf, followingCrossing, keptInSight, PLANES, type PlaneCamera, type PlaneCameras } from '../planes/mpr-cameras.ts'
import { mprControls } from './controls.ts'
import { mprView, setCameras } from './mpr-view.ts'
import { aspectOfPlane, shownVolume, sizeOfPlane } from './mpr-planes.ts'

/** Replaces the cameras of the planes that are named. */
function changeCameras(planes: readonly Plane[], change: (camera: PlaneCamera, plane: Plane) => PlaneCamera): void {
  const { view } = mprView.getState()
  if (view) setCameras(Object.fromEntries(planes.map((plane) => [plane, change(view.cameras[plane], plane)])))
}

/** Moves the planes that are named through the point, all three by default. The crossing always stays within the volume. */
export function setMprCrosshairWorldCenter(point: Vector3, planes: readonly Plane[] = PLANES): void {
  const [{ view }, grid] = [mprView.getState(), shownVolume()?.grid]
  if (!view || !grid) return
  const moved = Object.fromEntries(planes.map((plane) => [plane, movedTo(view.cameras[plane], point)]))
  const crossing = nearestInVolume(grid, crossingOf({ ...view.cameras, ...moved }))
  changeCameras(planes, (camera) => movedTo(camera, crossing))
}

/** Turns the other two planes about the crossing by an angle that counts anticlockwise as seen in this plane. */
export function turnOtherPlanes(plane: Plane, radians: number): void {
  const { view } = mprView.getState()
  if (!view) return
  const [point, axis] = [crossingOf(view.cameras), view.cameras[plane].normal]
  changeCameras(PLANES.filter((other) => other !== plane), (camera) => turnedAbout(camera, point, axis, radians))
}

/** Moves the planes through the point in the middle of this view. */
export function syncMprCrosshairsFromCameras(plane: Plane): void {
  const { view } = mprView.getState()
  if (view) setMprCrosshairWorldCenter(view.cameras[plane].centre)
}

/** Shows the whole volume in all planes, which cross in its middle. */
export function resetMprView(): void {
  const grid = shownVolume()?.grid
  if (grid) changeCameras(PLANES, (_, plane) => standardCamera(plane, grid, aspectOfPlane(plane)))
}

const ZOOM_STEP = 1.1
/** The view may become 40 times larger than one that shows the whole volume, and 10 times smaller. */
const [MOST_ZOOM, LEAST_ZOOM] = [40, 0.1]

export function zoomMprViewport(plane: Plane, steps: 1 | -1): void {
  const grid = shownVolume()?.grid
  if (!grid) return
  changeCameras([plane], (camera) => {
    const whole = fittingHeight(grid, camera, aspectOfPlane(plane))
    return { ...camera, height: Math.min(whole / LEAST_ZOOM, Math.max(whole / MOST_ZOOM, camera.height / ZOOM_STEP ** steps)) }
  })
}

/** A shorter way is an error of rounding: the toolkit gives places back a little changed. */
const MOVED_MM = 1e-3

/** Pans the views so that the crossing stays in sight. */
function follow(cameras: PlaneCameras, before: PlaneCameras): void {
  redrawAnnotations()
  if (!mprControls.getState().autoCenter) return
  const point = crossingOf(cameras)
  if (distanceBetween(point, crossingOf(before)) < MOVED_MM) return
  const lost = followingCrossing(cameras, before, sizeOfPlane)
  if (lost.length > 0) changeCameras(lost, (camera, plane) => keptInSight(camera, point, sizeOfPlane(plane)))
}

mprView.subscribe(({ view }, { view: before }) => {
  if (view && before && view.cameras !== before.cameras) follow(view.cameras, before.cameras)
})
