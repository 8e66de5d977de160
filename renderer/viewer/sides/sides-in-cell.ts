/** Finds out which side of the patient lies at each edge of a cell's picture, however that is turned or mirrored. */
import { sidesOfPicture, TOWARDS, type PictureSides } from '#shared/geometry/body-planes.ts'
import { along, unit, type Vector3 } from '#shared/geometry/vectors.ts'
import { cellView, directionsOfImage, type CellView } from '../../imaging/index.ts'
import { matrixOfImage } from '../layers/overlay-picture.ts'

/** The directions in the patient that lead to the right edge of the picture and to its upper one. */
type PictureAxes = readonly [right: Vector3, up: Vector3]

function axesOfImage(view: CellView): PictureAxes | undefined {
  const directions = directionsOfImage(view.imageId() ?? '')
  const matrix = matrixOfImage(view)
  if (!directions || !matrix) return undefined
  const [row, column] = directions
  const [rowX, rowY, columnX, columnY] = matrix
  const [rowPx, columnPx] = [Math.hypot(rowX, rowY), Math.hypot(columnX, columnY)]
  // On screen, y counts downwards.
  return [
    along([0, 0, 0], [rowX / rowPx, row], [columnX / columnPx, column]),
    along([0, 0, 0], [-rowY / rowPx, row], [-columnY / columnPx, column]),
  ]
}

/** A rebuilt plane has no rows of its own. Points of the patient tell how it lies. */
function axesOfPlane(view: CellView): PictureAxes | undefined {
  const middle = view.patientPointInMiddle()
  const [start, ...ends] = middle ? [middle, ...[TOWARDS.L, TOWARDS.P, TOWARDS.S].map((way) => along(middle, [1, way]))].map(view.placeOf) : []
  if (!start || ends.includes(undefined)) return undefined
  const [x, y] = [0, 1].map((axis) => ends.map((end) => end![axis]! - start[axis]!) as unknown as Vector3) as [Vector3, Vector3]
  return [unit(x), unit(along([0, 0, 0], [-1, y]))]
}

/** Whether an image is mirrored, and has no letters for its sides that would tell. */
export function isMirroredUnseen(viewportId: string): boolean {
  const view = cellView(viewportId)
  if (!view || view.isRebuilt || directionsOfImage(view.imageId() ?? '')) return false
  const [rowX, rowY, columnX, columnY] = matrixOfImage(view) ?? [1, 0, 0, 1]
  return rowX * columnY < rowY * columnX
}

/** Undefined where the file does not say how its image lies in the patient. */
export function sidesInCell(viewportId: string): PictureSides | undefined {
  const view = cellView(viewportId)
  const axes = view && (view.isRebuilt ? axesOfPlane(view) : axesOfImage(view))
  return axes && sidesOfPicture(...axes)
}
