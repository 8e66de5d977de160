import { activateLesion, type ImageUid, type LesionDrawing } from '../../lesions/index.ts'
import { allCells } from '../../session/index.ts'
import { stackIn } from './measured-cell.ts'

type Part = readonly [image: ImageUid, part: unknown]

const partsOf = ({ regions, lines, marks }: LesionDrawing): readonly Part[] => [
  ...regions,
  ...Object.values(lines).map((line): Part => [line.image, line]),
  ...Object.entries(marks).map(([end, image]): Part => [image, end]),
]

const without = (parts: readonly Part[], others: readonly Part[]) =>
  parts.filter(([image, part]) => !others.some((other) => other[0] === image && other[1] === part))

/** The images on which the two drawings differ. */
function changedImages(...drawings: readonly [LesionDrawing, LesionDrawing]): readonly ImageUid[] {
  const [before, after] = drawings.map(partsOf) as [readonly Part[], readonly Part[]]
  return [...without(before, after), ...without(after, before)].map(([image]) => image)
}

/**
 * Shows the lesion that undo has changed, and the nearest slice on which it has. Otherwise the user would press the button in the
 * panel of one lesion and lose a drawing of another one, somewhere out of sight.
 */
export function leadToChange(viewportId: string, lesionId: string, before: LesionDrawing, after: LesionDrawing): void {
  const cell = allCells().find((each) => each.viewportId === viewportId)
  if (!cell) return
  cell.lesions.setState((list) => activateLesion(list, lesionId))
  const { indices } = stackIn(cell)
  const shown = cell.image.getState().sliceIndex
  const slices = changedImages(before, after).flatMap((uid) => (indices.has(uid) ? indices.get(uid)! + 1 : []))
  const [nearest] = slices.toSorted((a, b) => Math.abs(a - shown) - Math.abs(b - shown))
  if (nearest && nearest !== shown && cell.reformat.state.getState().plane === null) cell.showSlice(nearest)
}
