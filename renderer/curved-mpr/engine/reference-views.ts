/** The volume seen from the front and from the side: where the centre line is drawn, and where its cross-section lies. */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import { resizedCamera, standardCamera } from '#shared/geometry/body-planes.ts'
import { along, dot, minus } from '#shared/geometry/vectors.ts'
import { turnedAbout, type ViewCamera } from '#shared/geometry/view-camera.ts'
import type { Vector3 } from '#shared/instance-record.ts'
import {
  attachViewportTools, bindTools, cellView, disableStackViewportIfBound, enablePlaneViewport, followPictures, followRecovery, followViewport,
  getEnabledViewport, placePlaneCamera, planeCameraOf, sameRange, type MouseInput, type SeriesVolume, type VoiRange,
} from '../../imaging/index.ts'
import { TOOLS } from '../../tools/index.ts'
import type { FlatView } from '../line/flat-view.ts'
import type { CprWindowLevel } from '../reformat/raster.ts'
import { DRAW_PLANES, looks, setWindowLevel, type DrawPlane } from '../state/modes.ts'

export const CURVED_MPR_VIEWPORT_IDS: Readonly<Record<DrawPlane, string>> = { coronal: 'curved-mpr-coronal', sagittal: 'curved-mpr-sagittal' }

export type ReferenceElements = Readonly<Record<DrawPlane, HTMLDivElement>>

const SMALLEST_WIDTH = 1

export const otherThan = (plane: DrawPlane): DrawPlane => (plane === 'coronal' ? 'sagittal' : 'coronal')

const viewportOf = (plane: DrawPlane) => getEnabledViewport(CURVED_MPR_VIEWPORT_IDS[plane]) as Types.IVolumeViewport | undefined

const views = () => DRAW_PLANES.flatMap((plane) => {
  const viewport = viewportOf(plane)
  return viewport ? [{ plane, viewport }] : []
})

type Shown = { readonly volume: SeriesVolume; readonly elements: ReferenceElements }
let shown: Shown | undefined

/** Where the views stand. They find back to it after the graphics were lost. */
const cameras = new Map<DrawPlane, ViewCamera>()
/** Width by height, as each camera was last placed for it. */
const aspects = new Map<DrawPlane, number>()

/** Where the crosshairs were set last. */
let crossing: Vector3 = [0, 0, 0]

const onto = (point: Vector3, { centre, normal }: ViewCamera): Vector3 => along(point, [dot(minus(centre, point), normal), normal])

/** The nearest point to it that both planes pass through: either may have been scrolled since. They stand at right angles. */
const crossingPoint = (): Vector3 => [...cameras.values()].reduce(onto, crossing)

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

function notePicture(plane: DrawPlane): void {
  const [viewport, camera, other] = [viewportOf(plane), cameras.get(plane), cameras.get(otherThan(plane))]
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
function draw(plane: DrawPlane): void {
  if (looks.getState().drawPlane === plane) viewportOf(plane)?.render()
}

function place(plane: DrawPlane, camera: ViewCamera): void {
  const viewport = viewportOf(plane)
  if (!viewport) return
  cameras.set(plane, camera)
  placePlaneCamera(viewport, camera)
  draw(plane)
}

const changeCameras = (change: (camera: ViewCamera, plane: DrawPlane) => ViewCamera): void => {
  for (const plane of DRAW_PLANES) {
    const camera = cameras.get(plane)
    if (camera) place(plane, change(camera, plane))
  }
}

const aspectOf = ({ clientWidth, clientHeight }: HTMLElement) => Math.max(SMALLEST_WIDTH, clientWidth) / Math.max(SMALLEST_WIDTH, clientHeight)

/** In the middle of both views, as large as before. */
export function setCurvedMprCrosshairWorldCenter(point: Vector3): void {
  crossing = point
  changeCameras((camera) => ({ ...camera, centre: point }))
}

/** In one view, where it is dragged. The other one's plane follows, and its picture stands still. */
export function moveCrossing(point: Vector3): void {
  crossing = point
  changeCameras((camera) => ({ ...camera, centre: along(camera.centre, [dot(minus(point, camera.centre), camera.normal), camera.normal]) }))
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
  views()[0]?.viewport.getRenderingEngine().resize(false, true)
  changeCameras((camera, plane) => {
    const [before, after] = [aspects.get(plane) ?? 1, aspectOf(elements[plane])]
    aspects.set(plane, after)
    return resizedCamera(grid, camera, before, after)
  })
}

function applyWindow({ center, width }: CprWindowLevel): void {
  const range = { lower: center - width / 2, upper: center + width / 2 }
  for (const { plane, viewport } of views()) {
    if (sameRange(viewport.getProperties()?.voiRange, range)) continue
    viewport.setProperties({ voiRange: range }, undefined, true)
    draw(plane)
  }
}

const noteWindow = ({ lower, upper }: VoiRange) => {
  const { center, width } = looks.getState().windowLevel
  const isNew = !sameRange({ lower, upper }, { lower: center - width / 2, upper: center + width / 2 })
  if (isNew) setWindowLevel({ center: (lower + upper) / 2, width: upper - lower })
}

/** While a line is drawn, the left button is its alone. */
function applyBindings(): void {
  const bindings = new Map<string, readonly MouseInput[]>([
    [TOOLS.scroll.toolkit, ['wheel']], [TOOLS.windowLevel.toolkit, ['right']], [TOOLS.pan.toolkit, ['middle']],
    ...(looks.getState().mode === 'draw' ? [] : [[TOOLS.zoom.toolkit, ['left+ctrl']] as const]),
  ])
  for (const { viewport } of views()) bindTools(viewport.id, bindings)
}

/** Answers false where the views were taken down meanwhile. */
async function setupCurvedMprViewports({ elements, volume }: Shown): Promise<boolean> {
  const viewports = DRAW_PLANES.map((plane) => enablePlaneViewport(elements[plane], CURVED_MPR_VIEWPORT_IDS[plane], plane))
  for (const viewport of viewports) {
    await viewport.setVolumes([{ volumeId: volume.volumeId }])
    if (DRAW_PLANES.some((plane, index) => viewportOf(plane) !== viewports[index])) return false
  }
  for (const { viewport } of views()) {
    attachViewportTools(viewport.id)
    // As the image was meant, also where white is its lowest value.
    cellView(viewport.id)?.present({ inverted: false })
  }
  return true
}

type ReferenceViews = Shown & {
  readonly onReady: () => void
  readonly onFailed: (error: unknown) => void
}

/** Shows both, and once more whenever the graphics were lost. Answers the function that takes them down. */
export function showReferenceViews({ elements, volume, onReady, onFailed }: ReferenceViews): () => void {
  let unfollowViews = () => {}
  const follow = () => {
    const ends = DRAW_PLANES.map((plane) =>
      followViewport(elements[plane], CURVED_MPR_VIEWPORT_IDS[plane], {
        onImage() {}, onReformatSlice() {}, onWindow: noteWindow,
        onCamera() {
          const viewport = viewportOf(plane)
          if (viewport) cameras.set(plane, planeCameraOf(viewport))
        },
      }),
    )
    ends.push(...DRAW_PLANES.map((plane) => followPictures(CURVED_MPR_VIEWPORT_IDS[plane], () => notePicture(plane))))
    return () => ends.forEach((end) => end())
  }
  const show = async () => {
    unfollowViews()
    try {
      if (!(await setupCurvedMprViewports({ elements, volume }))) return
      shown = { elements, volume }
      applyWindow(looks.getState().windowLevel)
      applyBindings()
      if (cameras.size === 0) resetCurvedMprReferenceViewports()
      else resizeReferenceViews()
      unfollowViews = follow()
      onReady()
    } catch (error) {
      onFailed(error)
    }
  }
  void show()
  const unfollow = followRecovery(() => void show())
  const unfollowLooks = looks.subscribe((now, before) => {
    if (now.windowLevel !== before.windowLevel) applyWindow(now.windowLevel)
    if (now.mode !== before.mode) applyBindings()
    if (now.drawPlane !== before.drawPlane) draw(now.drawPlane)
  })
  return () => {
    unfollow()
    unfollowLooks()
    unfollowViews()
    shown = undefined
    cameras.clear()
    for (const plane of DRAW_PLANES) disableStackViewportIfBound(CURVED_MPR_VIEWPORT_IDS[plane], elements[plane])
  }
}
