import type { TFunction } from 'i18next'
import { activeLesion, drawsNext, type CellLesions } from '../../lesions/index.ts'
import { toolHint, type ToolId } from '../../tools/index.ts'

type Mouse = {
  readonly activeTool: ToolId
  readonly lesions: CellLesions
  /** Whether a press picks the point that all cells mark. */
  readonly picksPoint: boolean
}

/** One line that says what the mouse does on the image. While somebody sets a seed or draws a lesion, that is not what the chosen tool does. */
export function mouseHint({ activeTool, lesions, picksPoint }: Mouse, t: TFunction<'viewer'>): string {
  const busy = activeLesion(lesions).wizard?.busy
  const draws = drawsNext(lesions)
  const { mode, ...changes } = lesions.hand
  if (picksPoint) return t('layout.linked3DCursorOnTitle')
  if (busy === 'picking') return t('volumeMeasure.auto.seed.waiting')
  if (busy === 'drawingBox') return t('volumeMeasure.auto.box.drawing')
  if (activeTool !== 'lesion') return toolHint(activeTool, t)
  if (draws !== 'outline') return t(`volumeMeasure.abc.${draws}.draw`)
  if (mode !== 'edgeSnap' && changes[mode] === 'take') return t(`volumeMeasure.auto.correct.${mode}Erase`)
  return t(`volumeMeasure.slice.toolTip.${mode}`)
}
