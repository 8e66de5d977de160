/** The three planes of one volume, on the page's rendering engine. */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import type { Vector3 } from '#shared/instance-record.ts'
import {
  attachViewportTools, disableStackViewportIfBound, enablePlaneViewport, followViewport, getEnabledViewport, sameRange,
  type Plane, type SeriesVolume, type VoiRange,
} from '../../imaging/index.ts'
import { PLANES, resizedCamera, standardCamera, type PlaneCamera, type PlaneCameras } from '../planes/plane-camera.ts'

export const MPR_VIEWPORT_IDS: Readonly<Record<Plane, string>> = { axial: 'mpr-axial', sagittal: 'mpr-sagittal', coronal: 'mpr-coronal' }

export type PlaneElements = Readonly<Record<Plane, HTMLDivElement>>

type Grid = SeriesVolume['grid']

/** How the planes are looked at. It outlives them: when the graphics were lost, or the volume is another, they come back as they were. */
type MprView = {
  readonly cameras: PlaneCameras
  readonly range: VoiRange
  /** At first. */
  readonly ownRange: VoiRange
}

export const mprView = createStore<{ readonly view: MprView | null }>(() => ({ view: null }))

const changeView = (change: Partial<MprView>) => mprView.setState(({ view }) => ({ view: view && { ...view, ...change } }))

export const planeViewport = (plane: Plane) => getEnabledViewport(MPR_VIEWPORT_IDS[plane]) as Types.IVolumeViewport | undefined

/** What the toolkit keeps to itself. */
type ClippedViewport = { updateClippingPlanesForActors(camera: Types.ICamera): Promise<void> }

/** Any distance does: the projection is parallel. */
const EYE_MM = 1000

function placeCamera(viewport: Types.IVolumeViewport, { centre, normal, up, height }: PlaneCamera): void {
  const position = centre.map((part, axis) => part + normal[axis]! * EYE_MM) as Types.Point3
  viewport.setCamera({
    focalPoint: [...centre], position, viewPlaneNormal: [...normal], viewUp: [...up], parallelScale: height / 2,
  })
  // The toolkit forgets it where a plane only turns about its own upright.
  void (viewport as unknown as ClippedViewport).updateClippingPlanesForActors(viewport.getCamera())
}

function cameraOf(viewport: Types.IVolumeViewport): PlaneCamera {
  const { focalPoint, viewPlaneNormal, viewUp, parallelScale = 1 } = viewport.getCamera()
  return { centre: focalPoint as Vector3, normal: viewPlaneNormal as Vector3, up: viewUp as Vector3, height: parallelScale * 2 }
}

/** Of all planes: they show the same tissue. */
export function setRange(range: VoiRange): void {
  for (const plane of PLANES) {
    const viewport = planeViewport(plane)
    if (!viewport || sameRange(viewport.getProperties()?.voiRange, range)) continue
    viewport.setProperties({ voiRange: { ...range } }, undefined, true)
    viewport.render()
  }
  changeView({ range })
}

export function resetMprWindowLevel(): void {
  const { view } = mprView.getState()
  if (view) setRange(view.ownRange)
}

let isPlacing = false

/** Moves the planes that are named, all at once for whoever follows them. */
export function setCameras(changed: Partial<PlaneCameras>): void {
  isPlacing = true
  for (const plane of PLANES) {
    const [viewport, camera] = [planeViewport(plane), changed[plane]]
    if (!viewport || !camera) continue
    placeCamera(viewport, camera)
    if (isSeen(viewport.element)) viewport.render()
  }
  isPlacing = false
  const { view } = mprView.getState()
  if (view) changeView({ cameras: { ...view.cameras, ...changed } })
}

/** Beside one that is shown alone, the others wait without a size. */
const isSeen = ({ clientWidth }: HTMLElement) => clientWidth > 0
const aspectOf = ({ clientWidth, clientHeight }: HTMLElement) => Math.max(1, clientWidth) / Math.max(1, clientHeight)

type Shown = { readonly volume: SeriesVolume; readonly elements: PlaneElements; readonly ends: readonly (() => void)[] }

let shown: Shown | undefined
/** Those that the cameras were last placed for. */
const aspects = new Map<Plane, number>()

export const shownVolume = (): SeriesVolume | undefined => shown?.volume
export const aspectOfPlane = (plane: Plane): number => aspects.get(plane) ?? 1

function fitted(grid: Grid, plane: Plane, camera: PlaneCamera, element: HTMLElement): PlaneCamera {
  const before = aspects.get(plane) ?? aspectOf(element)
  const aspect = isSeen(element) ? aspectOf(element) : before
  aspects.set(plane, aspect)
  return resizedCamera(grid, camera, before, aspect)
}

/** What the viewports do by themselves, while they come and go, is nobody's view. */
function unfollow(): void {
  for (const end of shown?.ends ?? []) end()
  shown = undefined
}

/** Answers false when the planes were taken down meanwhile. */
export async function setupMprViewports(elements: PlaneElements, volume: SeriesVolume, firstRange?: VoiRange): Promise<boolean> {
  unfollow()
  const { volumeId, grid } = volume
  const viewports = PLANES.map((plane) => enablePlaneViewport(elements[plane], MPR_VIEWPORT_IDS[plane], plane))
  const isThere = () => viewports.every((viewport, index) => planeViewport(PLANES[index]!) === viewport)
  for (const viewport of viewports) {
    await viewport.setVolumes([{ volumeId }])
    if (!isThere()) return false
  }
  const standard = () => Object.fromEntries(PLANES.map((plane) => [plane, standardCamera(plane, grid, aspectOf(elements[plane]))]))
  const ownRange = firstRange ?? viewports[0]!.getProperties()!.voiRange!
  const view = mprView.getState().view ?? { cameras: standard() as PlaneCameras, range: ownRange, ownRange }
  mprView.setState({ view })
  const ends = PLANES.map((plane, index) =>
    followViewport(elements[plane], MPR_VIEWPORT_IDS[plane], {
      onImage() {},
      onReformatSlice() {},
      onWindow: setRange,
      onCamera() {
        if (isPlacing) return
        const { cameras } = mprView.getState().view!
        changeView({ cameras: { ...cameras, [plane]: cameraOf(viewports[index]!) } })
      },
    }),
  )
  shown = { volume, elements, ends }
  for (const plane of PLANES) attachViewportTools(MPR_VIEWPORT_IDS[plane])
  setRange(view.range)
  setCameras(Object.fromEntries(PLANES.map((plane) => [plane, fitted(grid, plane, view.cameras[plane], elements[plane])])))
  return true
}

/** What is kept of how they were looked at goes to the planes that come next. */
export function destroyMprViewports(elements: PlaneElements): void {
  unfollow()
  for (const plane of PLANES) disableStackViewportIfBound(MPR_VIEWPORT_IDS[plane], elements[plane])
}

/** After the elements have got another size. A plane that filled its element still does. */
export function resizeMprViewports(): void {
  const view = mprView.getState().view
  const engine = planeViewport('axial')?.getRenderingEngine()
  if (!shown || !view || !engine) return
  engine.resize(false, true)
  const { volume: { grid }, elements } = shown
  setCameras(Object.fromEntries(PLANES.map((plane) => [plane, fitted(grid, plane, view.cameras[plane], elements[plane])])))
}
