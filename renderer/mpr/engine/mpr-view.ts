/**
 * Where the planes stand and which window they have. This is kept when the viewports go: after the graphics were lost,
 * or when another volume of the same series comes, the planes look as before.
 */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { getEnabledViewport, placePlaneCamera, planeCameraOf, sameRange, type Plane, type VoiRange } from '../../imaging/index.ts'
import { PLANES, type PlaneCameras } from '../planes/mpr-cameras.ts'

export const MPR_VIEWPORT_IDS: Readonly<Record<Plane, string>> = { axial: 'mpr-axial', sagittal: 'mpr-sagittal', coronal: 'mpr-coronal' }

export type MprView = {
  readonly seriesInstanceUID: string
  /**
   * The grid of the volume for which the cameras were last placed. The next volume may be larger, for more images of
   * the series may be found.
   */
  readonly grid: VolumeGrid
  /** Whether the tilt of the gantry was corrected in that volume. */
  readonly isUpright: boolean
  readonly cameras: PlaneCameras
  readonly range: VoiRange
  /** The window with which the series was first shown. */
  readonly ownRange: VoiRange
}

export const mprView = createStore<{ readonly view: MprView | null }>(() => ({ view: null }))

const changeView = (change: Partial<MprView>) => mprView.setState(({ view }) => ({ view: view && { ...view, ...change } }))

type PlaneViewport = Types.IVolumeViewport

export const planeViewport = (plane: Plane) => getEnabledViewport(MPR_VIEWPORT_IDS[plane]) as PlaneViewport | undefined

/** When one plane is shown alone, the views of the others have no size. */
export const isSeen = ({ clientWidth }: HTMLElement): boolean => clientWidth > 0

function draw(viewport: PlaneViewport): void {
  if (isSeen(viewport.element)) viewport.render()
}

/** Gives all planes the same window, for they show the same tissue. */
export function setRange(range: VoiRange): void {
  for (const plane of PLANES) {
    const viewport = planeViewport(plane)
    if (!viewport || sameRange(viewport.getProperties()?.voiRange, range)) continue
    viewport.setProperties({ voiRange: { ...range } }, undefined, true)
    draw(viewport)
  }
  changeView({ range })
}

export function resetMprWindowLevel(): void {
  const { view } = mprView.getState()
  if (view) setRange(view.ownRange)
}

let isPlacing = false

/** Moves several planes as one change, so that subscribers never see planes that are only half moved. */
export function setCameras(changed: Partial<PlaneCameras>): void {
  isPlacing = true
  for (const plane of PLANES) {
    const [viewport, camera] = [planeViewport(plane), changed[plane]]
    if (!viewport || !camera) continue
    placePlaneCamera(viewport, camera)
    draw(viewport)
  }
  isPlacing = false
  const { view } = mprView.getState()
  if (view) changeView({ cameras: { ...view.cameras, ...changed } })
}

/** Notes where the camera of a plane is. To be called after one of the toolkit's own tools has moved it. */
export function noteCamera(plane: Plane): void {
  const { view } = mprView.getState()
  const viewport = planeViewport(plane)
  if (isPlacing || !view || !viewport) return
  changeView({ cameras: { ...view.cameras, [plane]: planeCameraOf(viewport) } })
}
