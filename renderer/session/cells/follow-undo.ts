import { isOnPicture, sliceOfDrawing, type Annotation } from '../../imaging/index.ts'
import { followDrawings } from '../../tools/index.ts'
import { activeCell, grid, visibleCells } from './grid.ts'

/** Shows the nearest slice on which undo has changed something. Otherwise a drawing would go that the user does not see. */
function leadToChange(drawings: readonly Annotation[]): void {
  const cells = [activeCell(grid.getState()), ...visibleCells()].filter((cell) => cell !== null)
  if (drawings.some((drawing) => cells.some(({ viewportId }) => isOnPicture(drawing, viewportId)))) return
  for (const cell of cells) {
    const shown = cell.aimedSlice()
    const [nearest] = drawings.flatMap((drawing) => sliceOfDrawing(cell.viewportId, drawing) ?? []).toSorted((a, b) => Math.abs(a - shown) - Math.abs(b - shown))
    if (nearest) return cell.showSlice(nearest)
  }
}

/** Does so until the answered function is called. */
export const followUndo = (): (() => void) => followDrawings({ onReversed: leadToChange })
