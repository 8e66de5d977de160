/** Makes the picture of the three planes that is saved and printed. */
import type { Plane } from '../../imaging/index.ts'
import { pictureOfViews } from '../../volume-window/index.ts'
import { untilPlanesDrawn } from '../engine/mpr-planes.ts'
import { layoutOf, mprArrangement } from '../grid/layouts.ts'
import { MPR_GRID_ID } from '../grid/mpr-viewport-grid.tsx'
import { placesInPicture } from '../grid/picture-places.ts'
import { PLANES } from '../planes/mpr-cameras.ts'

const pictureOfPlane = (plane: Plane) => pictureOfViews(document.querySelector<HTMLElement>(`#${MPR_GRID_ID} [data-plane='${plane}']`)!)

/**
 * Answers undefined if the planes do not come, as when the graphics are lost. The 3-D view is no part of the picture: while it is open, the planes
 * are put together as they are without it.
 */
export async function pictureOfPlanes(): Promise<HTMLCanvasElement | undefined> {
  if (!(await untilPlanesDrawn())) return undefined
  const { preset, maximized } = mprArrangement.getState()
  if (maximized) return pictureOfPlane(maximized)

  const [axial, sagittal, coronal] = await Promise.all([pictureOfPlane('axial'), pictureOfPlane('sagittal'), pictureOfPlane('coronal')])
  if (!axial || !sagittal || !coronal) return undefined
  const pictures = { axial, sagittal, coronal }
  const { size, corners } = placesInPicture(layoutOf(preset), pictures)
  const canvas = Object.assign(document.createElement('canvas'), size)
  const context = canvas.getContext('2d', { alpha: false })
  for (const plane of PLANES) context?.drawImage(pictures[plane], ...corners[plane])
  return context ? canvas : undefined
}
