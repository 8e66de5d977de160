/**
 * How the planes are looked at: where they stand, and with which window. It outlives them: when the graphics were lost,
 * or the volume is another one of the same series, they come back as they were.
 */
import type { Types } from '@cornerstonejs/core'
import { createStore } from 'zustand/vanilla'
import type { VolumeGrid } from '#shared/geometry/volume-grid.ts'
import { getEnabledViewport, placePlaneCamera, planeCameraOf, sameRange, type Plane, type VoiRange } from '../../imaging/index.ts'
import { PLANES, type PlaneCameras } from '../planes/mpr-cameras.ts'

export const MPR_VIEWPORT_IDS: Readonly<Record<Plane, string>> = { axial: 'mpr-axial', sagittal: 'mpr-sagittal', coronal: 'mpr-coronal' }

export type MprView = {
  readonly seriesInstanceUID: string
  /** Of the volume that it was last looked at in: while its files are still being found, the series grows. */
  readonly grid: VolumeGrid
  readonly cameras: PlaneCameras
  readonly range: VoiRange
  /** At first. */
  readonly ownRange: VoiRange
}

export const mprView = createStore<{ readonly view: MprView | null }>(() => ({ view: null }))

const changeView = (change: Partial<MprView>) => mprView.setState(({ view }) => ({ view: view && { ...view, ...change } }))

type PlaneViewport = Types.IVolumeViewport

export const planeViewport = (plane: Plane) => getEnabledViewport(MPR_VIEWPORT_IDS[plane]) as PlaneViewport | undefined

/** Beside one that is shown alone, the others wait without a size. */
export const isSeen = ({ clientWidth }: HTMLElement): boolean => clientWidth > 0

function draw(viewport: PlaneViewport): void {
  if (isSeen(viewport.element)) viewport.render()
}

/** Of all planes: they show the same tissue. */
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

/** Moves the planes that are named, all at once for whoever follows them. */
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

/** After one of the toolkit's tools has moved it. */
export function noteCamera(plane: Plane): void {
  const { view } = mprView.getState()
  const viewport = planeViewport(plane)
  if (isPlacing || !view || !viewport) return
  changeView({ cameras: { ...view.cameras, [plane]: planeCameraOf(viewport) } })
}
