/**
 * Describes where the toolkit's camera stands, in terms that hold for every size of the cell and every slice. The
 * toolkit's own numbers do not: its pan is in pixels of the canvas, its zoom ignores that a turned image fits
 * differently, and its presentation cannot undo a flip.
 */
import { StackViewport, type Types, type VolumeViewport } from '@cornerstonejs/core'
import { directionsOf } from '#shared/geometry/slices/slice-plane.ts'
import { along, dot, minus, scaled, type Vector3 } from '#shared/geometry/vectors.ts'
import { rightOf } from '#shared/geometry/view-camera.ts'
import type { Orientation } from './orientation.ts'

export type Framing = Orientation & {
  /** At 1 the whole image just fits the cell, however it is turned. */
  readonly zoom: number
  /** The point of the image in the middle of the cell, in mm from the middle of the image along its rows and its columns. */
  readonly centre: readonly [number, number]
}

/** The toolkit returns positions and sizes with small errors. */
const close = (a: number, b: number) => Math.abs(a - b) <= 1e-3 * Math.max(1, Math.abs(a), Math.abs(b))

export function sameFraming(a: Framing, b: Framing): boolean {
  const isTurnedAlike = a.rotation === b.rotation && a.mirrored === b.mirrored
  return isTurnedAlike && close(a.zoom, b.zoom) && close(a.centre[0], b.centre[0]) && close(a.centre[1], b.centre[1])
}

export const WHOLE_IMAGE: Pick<Framing, 'zoom' | 'centre'> = { zoom: 1, centre: [0, 0] }
export const isMoved = (framing: Framing): boolean => !sameFraming(framing, { ...framing, ...WHOLE_IMAGE })

export type ToolkitViewport = StackViewport | VolumeViewport

const fittingScale = (viewport: ToolkitViewport): number => viewport['getFitParallelScale'](viewport['getWorldSizeInView'](), [1, 1])

/**
 * The directions along the rows and down the columns of what is shown. A rebuilt plane is never turned, so those of the
 * screen serve for it.
 */
function axesOf(viewport: ToolkitViewport): readonly [Vector3, Vector3] {
  if (viewport instanceof StackViewport) {
    return directionsOf(Array.from(viewport.getImageData()?.direction ?? [1, 0, 0, 0, 1, 0]))
  }
  const { viewUp: up, viewPlaneNormal: normal } = viewport.getCamera() as { viewUp: Vector3; viewPlaneNormal: Vector3 }
  return [rightOf({ up, normal }), scaled(up, -1)]
}

export function orientationOf(viewport: ToolkitViewport): Orientation {
  if (!(viewport instanceof StackViewport)) return { rotation: 0, mirrored: false }
  return { rotation: Math.round(viewport.getRotation() * 100) / 100 % 360, mirrored: viewport.getCamera().flipHorizontal === true }
}

/** The framing's `centre` with which this point of the toolkit's space lies in the middle of the cell. */
export function centreAt(viewport: ToolkitViewport, point: Vector3): Framing['centre'] {
  const offset = minus(point, viewport['initialCamera'].focalPoint as Vector3)
  const [row, column] = axesOf(viewport)
  return [dot(offset, row), dot(offset, column)]
}

export function framingOf(viewport: ToolkitViewport): Framing {
  const { parallelScale = 1, focalPoint } = viewport.getCamera()
  return {
    ...orientationOf(viewport),
    zoom: fittingScale(viewport) / parallelScale,
    centre: centreAt(viewport, focalPoint as Vector3),
  }
}

/** Sets the camera. A rebuilt plane takes only zoom and centre and keeps its slice, since it always shows the body upright. */
export function frame(viewport: ToolkitViewport, { rotation, mirrored, zoom, centre }: Framing): void {
  if (!(viewport instanceof StackViewport)) {
    // The toolkit's function for a new size would go to the slice in the middle.
    viewport.resetCamera({ resetToCenter: false, resetRotation: false, suppressEvents: true })
  } else {
    viewport.resetCameraForResize()
    if (mirrored) viewport.setCamera({ flipHorizontal: true })
    if (rotation) viewport['setRotation'](rotation)
  }
  const [row, column] = axesOf(viewport)
  const { focalPoint, position } = viewport.getCamera() as { focalPoint: Vector3; position: Vector3 }
  const moved = (point: Vector3) => along(point, [centre[0], row], [centre[1], column]) as Types.Point3
  viewport.setCamera({ parallelScale: fittingScale(viewport) / zoom, focalPoint: moved(focalPoint), position: moved(position) })
}
