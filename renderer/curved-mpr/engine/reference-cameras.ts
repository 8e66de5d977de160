/** Where the two reference views stand, and the crosshairs by which they move. */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import { grownCamera, reshapedView, standardCamera, type ShapedView } from '#shared/geometry/body-planes.ts'
import { crossingOfPlanes, movedTo, turnedAbout, type ViewCamera } from '#shared/geometry/view-camera.ts'
import { nearestInVolume, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { getEnabledViewport, placePlaneCamera, planeCameraOf, shownSlice, type SeriesVolume } from '../../imaging/index.ts'
import { aspectOf } from '../../volume-window/index.ts'
import type { FlatView } from '../line/flat-view.ts'
import { DRAW_PLANES, viewSettings, type DrawPlane } from '../state/view-settings.ts'

export const CURVED_MPR_VIEWPORT_IDS: Readonly<Record<DrawPlane, string>> = { coronal: 'curved-mpr-coronal', sagittal: 'curved-mpr-sagittal' }

export type ReferenceElements = Readonly<Record<DrawPlane, HTMLDivElement>>

export const otherThan = (plane: DrawPlane): DrawPlane => (plane === 'coronal' ? 'sagittal' : 'coronal')

export const referenceViewport = (plane: DrawPlane) => getEnabledViewport(CURVED_MPR_VIEWPORT_IDS[plane]) as Types.IVolumeViewport | undefined

export type ReferenceContent = { readonly volume: SeriesVolume; readonly elements: ReferenceElements }
let shown: ReferenceContent | undefined

/** The cameras outlive the viewports: after the graphics were lost, new viewports are placed by them. */
const cameras = new Map<DrawPlane, ViewCamera>()
/** Each view as it was when its camera was last adapted to its size. */
const shaped = new Map<DrawPlane, ShapedView>()

/** The point at which the crosshairs were last set. */
let crossing: Vector3 = [0, 0, 0]

/**
 * Where the crosshairs are seen now. Scrolling moves a plane away from the point that was set, so this is the nearest
 * point on both planes, which stand at right angles.
 */
const crossingPoint = (): Vector3 => crossingOfPlanes([...cameras.values()], crossing)

/** The picture that is on screen. Marks over a view are placed by it and not by the camera, which may already be ahead. */
export type ReferencePicture = FlatView & {
  /**
   * The other plane: the way it faces gives the line along which it cuts this one, and `crossing` is the point that
   * both are turned about.
   */
  readonly other: Pick<ViewCamera, 'normal'>
  readonly crossing: Vector3
  /** The slice that the view shows, counted from 1. */
  readonly sliceIndex: number
  readonly sliceTotal: number
}

export const pictures = createStore<Partial<Record<DrawPlane, ReferencePicture>>>(() => ({}))

/** Notes which picture is on screen. To be called after a view has been drawn. */
export function notePicture(plane: DrawPlane): void {
  const [viewport, camera, other] = [referenceViewport(plane), cameras.get(plane), cameras.get(otherThan(plane))]
  if (!viewport || !camera || !other) return
  const { clientWidth: width, clientHeight: height } = viewport.element
  pictures.setState({
    [plane]: {
      camera, size: { width, height }, other, crossing: crossingPoint(),
      sliceIndex: shownSlice(viewport), sliceTotal: viewport.getNumberOfSlices(),
    },
  })
}

/** Draws a reference view anew, unless it is hidden: then it is drawn as soon as it is shown. */
export function drawReference(plane: DrawPlane): void {
  if (viewSettings.getState().drawPlane === plane) referenceViewport(plane)?.render()
}

function placeCamera(plane: DrawPlane, camera: ViewCamera): void {
  const viewport = referenceViewport(plane)
  if (!viewport) return
  cameras.set(plane, camera)
  placePlaneCamera(viewport, camera)
  drawReference(plane)
}

const changeCameras = (change: (camera: ViewCamera, plane: DrawPlane) => ViewCamera): void => {
  for (const plane of DRAW_PLANES) {
    const camera = cameras.get(plane)
    if (camera) placeCamera(plane, change(camera, plane))
  }
}

/** Brings the point into the middle of both views and leaves their zoom as it is. */
export function setCurvedMprCrosshairWorldCenter(point: Vector3): void {
  crossing = point
  changeCameras((camera) => ({ ...camera, centre: point }))
}

/**
 * Moves the crosshairs within a view while they are dragged. The other plane follows them, and the picture under the
 * hand stands still.
 */
export function moveCrossing(point: Vector3): void {
  if (!shown) return
  crossing = nearestInVolume(shown.volume.grid, point)
  changeCameras((camera) => movedTo(camera, crossing))
}

/** Turns the other plane about the crosshairs by an angle that counts anticlockwise as seen in this view. */
export function turnOtherPlane(plane: DrawPlane, radians: number): void {
  const axis = cameras.get(plane)?.normal
  const point = crossingPoint()
  if (axis) changeCameras((camera, each) => (each === plane ? camera : turnedAbout(camera, point, axis, radians)))
}

export function zoomCurvedMprReferenceViewports(factor: number): void {
  changeCameras((camera) => ({ ...camera, height: camera.height / factor }))
}

export function resetCurvedMprReferenceViewports(): void {
  if (!shown) return
  const { volume: { grid }, elements } = shown
  for (const plane of DRAW_PLANES) {
    const aspect = aspectOf(elements[plane])
    const camera = standardCamera(plane, grid, aspect)
    shaped.set(plane, { camera, aspect })
    placeCamera(plane, camera)
  }
  crossing = cameras.get('coronal')?.centre ?? crossing
}

/** To be called after the views have changed their size. Each camera is adapted so that what filled its view still does. */
export function resizeReferenceViews(): void {
  if (!shown) return
  const { volume: { grid }, elements } = shown
  referenceViewport('coronal')?.getRenderingEngine().resize(false, true)
  changeCameras((camera, plane) => {
    const view = reshapedView(grid, shaped.get(plane)!, camera, aspectOf(elements[plane]))
    shaped.set(plane, view)
    return view.camera
  })
}

/** Notes where the camera of a view is. To be called after one of the toolkit's own tools has moved it. */
export function noteCamera(plane: DrawPlane): void {
  const viewport = referenceViewport(plane)
  if (viewport) cameras.set(plane, planeCameraOf(viewport))
}

/** The grid of the volume for which the cameras were last placed. */
let lastGrid: VolumeGrid | undefined

/** When more images of the series were found, the views stay where they were. The first volume is shown whole. */
export function beginCameras(content: ReferenceContent): void {
  shown = content
  const [before, now] = [lastGrid, content.volume.grid]
  lastGrid = now
  if (!before) return resetCurvedMprReferenceViewports()
  changeCameras((camera, plane) => grownCamera(plane, before, now, shaped.get(plane)!.aspect, camera))
  resizeReferenceViews()
}

export function endCameras(): void {
  shown = undefined
  pictures.setState({}, true)
}
