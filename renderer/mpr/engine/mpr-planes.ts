/** The three planes of one volume, on the page's rendering engine. */
import { grownCamera, reshapedView, standardCamera, type ShapedView } from '#shared/geometry/body-planes.ts'
import { minus, type Vector3 } from '#shared/geometry/vectors.ts'
import { movedTo } from '#shared/geometry/view-camera.ts'
import type { Size } from '#shared/geometry/view-place.ts'
import { pointFrom, pointOfPlace, voxelCentreNear } from '#shared/geometry/volume-grid.ts'
import {
  attachViewportTools, cellView, disableStackViewportIfBound, followViewport, untilDrawn, type Plane, type SeriesVolume, type VoiRange,
} from '../../imaging/index.ts'
import { forgetAllDrawings } from '../../tools/index.ts'
import { aspectOf, showVolumeInPlanes } from '../../volume-window/index.ts'
import { pause } from '../../ui/index.ts'
import { crossingOf, PLANES, type PlaneCamera, type PlaneCameras } from '../planes/mpr-cameras.ts'
import { isSeen, MPR_VIEWPORT_IDS, mprView, noteCamera, planeViewport, setCameras, setRange, type MprView } from './mpr-view.ts'

export type PlaneElements = Readonly<Record<Plane, HTMLDivElement>>

export type PlanesContent = {
  readonly seriesInstanceUID: string
  readonly volume: SeriesVolume
  /** The window to begin with; without one, the toolkit chooses. */
  readonly range?: VoiRange
  /** The point of the patient at which the user was in the main window. Without one, the planes open in the middle. */
  readonly start?: Vector3
}

type Shown = { readonly volume: SeriesVolume; readonly elements: PlaneElements; readonly ends: readonly (() => void)[] }

let shown: Shown | undefined

export const shownVolume = (): SeriesVolume | undefined => shown?.volume

/** Each view as it was when its camera was last adapted to its size, and that size in px. */
const shaped = new Map<Plane, ShapedView & { readonly size: Size }>()

export const aspectOfPlane = (plane: Plane): number => shaped.get(plane)?.aspect ?? 1

/** A view that is hidden now has the size that it had before. */
export const sizeOfPlane = (plane: Plane): Size => shaped.get(plane)!.size

const sizeOf = ({ clientWidth: width, clientHeight: height }: HTMLElement): Size => ({ width, height })

const forEachPlane = (work: (plane: Plane) => PlaneCamera) => Object.fromEntries(PLANES.map((plane) => [plane, work(plane)])) as PlaneCameras

/** Adapts each camera to the size that its view has now. */
function placeCameras({ cameras }: MprView, { volume: { grid }, elements }: Shown): void {
  setCameras(forEachPlane((plane) => {
    const before = shaped.get(plane)!
    const element = elements[plane]
    const view = reshapedView(grid, before, cameras[plane], isSeen(element) ? aspectOf(element) : before.aspect)
    shaped.set(plane, { ...view, size: isSeen(element) ? sizeOf(element) : before.size })
    return view.camera
  }))
}

function firstView({ seriesInstanceUID, volume: { grid, tiltCorrection }, range, start }: PlanesContent, elements: PlaneElements): MprView {
  const ownRange = range ?? planeViewport('axial')!.getProperties()!.voiRange!
  const crossing = start && voxelCentreNear(grid, pointOfPlace(grid, start))
  const cameras = forEachPlane((plane) => {
    const aspect = aspectOf(elements[plane])
    const camera = standardCamera(plane, grid, aspect)
    shaped.set(plane, { camera, aspect, size: sizeOf(elements[plane]) })
    return crossing ? movedTo(camera, crossing) : camera
  })
  return { seriesInstanceUID, grid, isUpright: tiltCorrection.applied, cameras, range: ownRange, ownRange }
}

function continued(before: MprView, { grid, tiltCorrection }: SeriesVolume): MprView {
  const crossing = crossingOf(before.cameras)
  const way = minus(pointFrom(before.grid, grid, crossing), crossing)
  const cameras = forEachPlane((plane) => grownCamera(plane, before.grid, grid, aspectOfPlane(plane), before.cameras[plane], way))
  return { ...before, grid, isUpright: tiltCorrection.applied, cameras }
}

/** To be called before viewports are created or closed: the changes that they then report are not the user's. */
function unfollow(): void {
  for (const end of shown?.ends ?? []) end()
  shown = undefined
}

/** Sets up the three planes. Answers false if they were closed meanwhile. */
export async function setupMprViewports(elements: PlaneElements, content: PlanesContent): Promise<boolean> {
  unfollow()
  const { volume, seriesInstanceUID } = content
  const views = PLANES.map((plane) => ({ plane, element: elements[plane], viewportId: MPR_VIEWPORT_IDS[plane] }))
  if (!(await showVolumeInPlanes(views, volume))) return false
  const before = mprView.getState().view
  const view = before?.seriesInstanceUID === seriesInstanceUID ? continued(before, volume) : firstView(content, elements)
  // Drawings end with the planes that they were made on: others show other tissue there.
  if (view.isUpright !== (before?.isUpright ?? view.isUpright)) forgetAllDrawings()
  mprView.setState({ view })
  const ends = PLANES.map((plane) =>
    followViewport(elements[plane], MPR_VIEWPORT_IDS[plane], {
      onWindow: setRange, onCamera: () => noteCamera(plane),
    }),
  )
  shown = { volume, elements, ends }
  for (const viewportId of Object.values(MPR_VIEWPORT_IDS)) {
    attachViewportTools(viewportId)
    // A viewport for volumes does not know whether the images are stored inverted (MONOCHROME1); this shows them as
    // they are meant.
    cellView(viewportId)?.present({ inverted: false })
  }
  setRange(view.range)
  placeCameras(view, shown)
  return true
}

/** The planes are set up anew after the graphics were lost. Waits for that no longer than this. */
const PATIENCE_MS = 15_000

/** Settles once all planes that can be seen are on the page. Answers false if they do not come. */
export async function untilPlanesDrawn(): Promise<boolean> {
  for (const end = performance.now() + PATIENCE_MS; performance.now() < end; await pause(100)) {
    const elements = shown?.elements
    const seen = elements && PLANES.filter((plane) => isSeen(elements[plane]))
    // The planes that were drawn must still be those that are shown.
    if (seen && (await untilDrawn(seen.map((plane) => MPR_VIEWPORT_IDS[plane]))) && shown?.elements === elements) return true
  }
  return false
}

/** Closes the viewports. The cameras and the window are kept for the next volume. */
export function destroyMprViewports(elements: PlaneElements): void {
  unfollow()
  for (const plane of PLANES) disableStackViewportIfBound(MPR_VIEWPORT_IDS[plane], elements[plane])
}

/** To be called after the elements have changed their size. What filled a view still does. */
export function resizeMprViewports(): void {
  const { view } = mprView.getState()
  if (!shown || !view) return
  planeViewport('axial')?.getRenderingEngine().resize(false, true)
  placeCameras(view, shown)
}
