/** Makes the picture of the three planes that is saved and printed. */
import { COLOUR_BETWEEN_VIEWS, pictureOfViews } from '../../volume-window/index.ts'
import { untilPlanesDrawn } from '../engine/mpr-planes.ts'
import { is3dSeen, layoutOf, mprArrangement, type GridArea } from '../grid/layouts.ts'
import { MPR_GRID_ID } from '../grid/mpr-viewport-grid.tsx'
import { PLANES } from '../planes/mpr-cameras.ts'

const GAP_PX = 4
const BLACK = '#000'

/**
 * Answers undefined if the planes do not come, as when the graphics are lost. The 3-D view is no part of the picture: while it is open, the planes
 * are put together as they are without it.
 */
export async function pictureOfPlanes(): Promise<HTMLCanvasElement | undefined> {
  if (!(await untilPlanesDrawn())) return undefined
  const grid = document.getElementById(MPR_GRID_ID)!
  const arrangement = mprArrangement.getState()
  if (!is3dSeen(arrangement)) return pictureOfViews(grid)

  const { columns, rows, cells } = layoutOf(arrangement.preset)
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { alpha: false })
  for (const plane of PLANES) {
    const picture = await pictureOfViews(grid.querySelector<HTMLElement>(`[data-plane='${plane}']`)!, BLACK)
    if (!picture || !context) return undefined
    const gap = Math.round(GAP_PX * devicePixelRatio)
    // Beside the 3-D view, all planes have the same size.
    const [width, height] = [picture.width + gap, picture.height + gap]
    if (plane === PLANES[0]) {
      Object.assign(canvas, { width: columns * width - gap, height: rows * height - gap })
      context.fillStyle = COLOUR_BETWEEN_VIEWS
      context.fillRect(0, 0, canvas.width, canvas.height)
    }
    const { column, row, columnSpan = 1, rowSpan = 1 }: GridArea = cells[plane]
    context.fillStyle = BLACK
    context.fillRect(column * width, row * height, columnSpan * width - gap, rowSpan * height - gap)
    context.drawImage(picture, (column + (columnSpan - 1) / 2) * width, (row + (rowSpan - 1) / 2) * height)
  }
  return canvas
}
