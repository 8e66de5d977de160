/** Where the two reference views stand, and the crosshairs by which they move. */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import { grownCamera, resizedCamera, standardCamera } from '#shared/geometry/body-planes.ts'
import { crossingOfPlanes, movedTo, turnedAbout, type ViewCamera } from '#shared/geometry/view-camera.ts'
import { nearestInVolume, type VolumeGrid } from '#shared/geometry/volume-grid.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { getEnabledViewport, placePlaneCamera, planeCameraOf, type SeriesVolume } from '../../imaging/index.ts'
import { aspectOf } from '../../volume-window/index.ts'
import type { FlatView } from '../line/flat-view.ts'
import { DRAW_PLANES, looks, type DrawPlane } from '../state/modes.ts'

export const CURVED_MPR_VIEWPORT_IDS: Readonly<Record<DrawPlane, string>> = { coronal: 'curved-mpr-coronal', sagittal: 'curved-mpr-sagittal' }

export type ReferenceElements = Readonly<Record<DrawPlane, HTMLDivElement>>

export const otherThan = (plane: DrawPlane): DrawPlane => (plane === 'coronal' ? 'sagittal' : 'coronal')

export const referenceViewport = (plane: DrawPlane) => getEnabledViewport(CURVED_MPR_VIEWPORT_IDS[plane]) as Types.IVolumeViewport | undefined

export type ReferenceContent = { readonly volume: SeriesVolume; readonly elements: ReferenceElements }
let shown: ReferenceContent | undefined

/** Where the views stand. They find back to it after the graphics were lost. */
const cameras = new Map<DrawPlane, ViewCamera>()
/** Width by height, as each camera was last placed for it. */
const aspects = new Map<DrawPlane, number>()

/** Where the crosshairs were set last. */
let crossing: Vector3 = [0, 0, 0]

/** The nearest point to it that both planes pass through: either may have been scrolled since. They stand at right angles. */
const crossingPoint = (): Vector3 => crossingOfPlanes([...cameras.values()], crossing)

/** What is on screen: whatever is drawn over it goes by this. */
export type ReferencePicture = FlatView & {
  /** Where the other plane cuts through this one, which way that plane looks, and the point that both are turned about. */
  readonly other: Pick<ViewCamera, 'normal'>
  readonly crossing: Vector3
  /** 1-based. */
  readonly sliceIndex: number
  readonly sliceTotal: number
}

export const pictures = createStore<Partial<Record<DrawPlane, ReferencePicture>>>(() => ({}))

/** After one has been drawn. */
export function notePicture(plane: DrawPlane): void {
  const [viewport, camera, other] = [referenceViewport(plane), cameras.get(plane), cameras.get(otherThan(plane))]
  if (!viewport || !camera || !other) return
  const { clientWidth: width, clientHeight: height } = viewport.element
  pictures.setState({
    [plane]: {
      camera, size: { width, height }, other, crossing: crossingPoint(),
      sliceIndex: viewport.getSliceIndex() + 1, sliceTotal: viewport.getNumberOfSlices(),
    },
  })
}

/** The other view is drawn once it is seen. */
export function drawReference(plane: DrawPlane): void {
  if (looks.getState().drawPlane === plane) referenceViewport(plane)?.render()
}

function place(plane: DrawPlane, camera: ViewCamera): void {
  const viewport = referenceViewport(plane)
  if (!viewport) return
  cameras.set(plane, camera)
  placePlaneCamera(viewport, camera)
  drawReference(plane)
}

const changeCameras = (change: (camera: ViewCamera, plane: DrawPlane) => ViewCamera): void => {
  for (const plane of DRAW_PLANES) {
    const camera = cameras.get(plane)
    if (camera) place(plane, change(camera, plane))
  }
}

/** In the middle of both views, as large as before. */
export function setCurvedMprCrosshairWorldCenter(point: Vector3): void {
  crossing = point
  changeCameras((camera) => ({ ...camera, centre: point }))
}

/** In one view, where it is dragged. The other one's plane follows, and its picture stands still. */
export function moveCrossing(point: Vector3): void {
  if (!shown) return
  crossing = nearestInVolume(shown.volume.grid, point)
  changeCameras((camera) => movedTo(camera, crossing))
}

/** Turns the other plane about the crossing, as it is seen in this one, anticlockwise. */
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
    aspects.set(plane, aspect)
    place(plane, standardCamera(plane, grid, aspect))
  }
  crossing = cameras.get('coronal')?.centre ?? crossing
}

/** After the views have got another size. What filled them still does. */
export function resizeReferenceViews(): void {
  if (!shown) return
  const { volume: { grid }, elements } = shown
  referenceViewport('coronal')?.getRenderingEngine().resize(false, true)
  changeCameras((camera, plane) => {
    const [before, after] = [aspects.get(plane) ?? 1, aspectOf(elements[plane])]
    aspects.set(plane, after)
    return resizedCamera(grid, camera, before, after)
  })
}

/** After one of the toolkit's tools has moved it. */
export function noteCamera(plane: DrawPlane): void {
  const viewport = referenceViewport(plane)
  if (viewport) cameras.set(plane, planeCameraOf(viewport))
}

/** Of the volume that the cameras were last placed in. */
let lastGrid: VolumeGrid | undefined

/** As the series was looked at before, or all of it. */
export function beginCameras(content: ReferenceContent): void {
  shown = content
  const [before, now] = [lastGrid, content.volume.grid]
  lastGrid = now
  if (!before) return resetCurvedMprReferenceViewports()
  changeCameras((camera, plane) => grownCamera(plane, before, now, aspects.get(plane)!, camera))
  resizeReferenceViews()
}

export function endCameras(): void {
  shown = undefined
  pictures.setState({}, true)
}
