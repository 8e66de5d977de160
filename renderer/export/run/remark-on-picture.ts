/** Says what the export dialog would have said of pictures that are made at a single press. */
import { cellView, mayShowName } from '../../imaging/index.ts'
import type { LocalText } from '../../session/index.ts'
import { hasLabels } from '../../tools/index.ts'
import { hasSavedWords, type Cell } from '../../viewer/index.ts'

/** Answers undefined where nothing is left out, and no name can be left in. */
export function remarkOnPicture(cells: readonly Pick<Cell, 'viewportId' | 'state'>[]): LocalText | undefined {
  const leavesOut = cells.some((cell) => hasLabels(cell.viewportId) || hasSavedWords(cell))
  const mayName = cells.some(({ viewportId }) => mayShowName(cellView(viewportId)?.imageId() ?? ''))
  if (!leavesOut && !mayName) return undefined
  return (t) => [leavesOut && t('copyImage.leavesOut'), mayName && t('copyImage.mayName')].filter(Boolean).join(' ')
}
