/*
 * Two buttons that step back and forth through the drawing history kept by the tools, each
 * disabled while there is no step in its direction.
 */
import { Redo2, Undo2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { redoDrawing, undoDrawing, useHistory } from '../../tools/index.ts'
import { IconButton } from '../../ui/index.ts'

export function HistoryButtons() {
  const { t } = useTranslation('viewer')
  const { canUndo, canRedo } = useHistory()
  return (
    <>
      <IconButton label={t('toolStrip.tools.undo')} icon={<Undo2 />} disabled={!canUndo} onClick={undoDrawing} />
      <IconButton label={t('toolStrip.tools.redo')} icon={<Redo2 />} disabled={!canRedo} onClick={redoDrawing} />
    </>
  )
}
