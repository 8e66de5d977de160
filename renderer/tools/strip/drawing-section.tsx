import { Redo2, Trash2, Undo2 } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { clearDrawings } from '../drawings/drawings.ts'
import { redoDrawing, undoDrawing, useHistory } from '../drawings/use-history.ts'
import { hasButton, toolsIn } from '../records/tools.ts'
import { ArrowSizePicker } from '../styles/arrow-size-picker.tsx'
import type { SectionProps } from './section-props.ts'
import { StripButton, ToolButton } from './strip-button.tsx'
import styles from './tool-strip.module.css'

type DrawingSectionProps = SectionProps & { readonly section: 'measure' | 'shapes' | 'annotate' | 'draw' }

const CLEAR_TEXTS = {
  measure: 'toolStrip.rows.clearMeasure',
  shapes: 'toolStrip.rows.clearShapes',
  annotate: 'toolStrip.rows.clearAnnotate',
  draw: 'toolStrip.rows.clearDraw',
} as const

export function DrawingSection({ section, cell, onSelect }: DrawingSectionProps) {
  const { t } = useTranslation('viewer')
  const tools = toolsIn(section).filter(hasButton)
  return (
    <>
      {tools.map((tool) => (
        <ToolButton key={tool} tool={tool} cell={cell} onSelect={onSelect} />
      ))}
      {section === 'annotate' && (
        <div className={styles.wide}>
          <ArrowSizePicker />
        </div>
      )}
      <StripButton
        icon={<Trash2 />}
        text={t(CLEAR_TEXTS[section])}
        title={t(`toolStrip.clear.${section}`)}
        isDestructive
        onClick={() => {
          clearDrawings(cell.viewportId, tools)
          if (section === 'measure') cell.clearWarning()
        }}
      />
      {section === 'measure' && <HistoryButtons />}
    </>
  )
}

function HistoryButtons() {
  const { t } = useTranslation('viewer')
  const { canUndo, canRedo } = useHistory()
  return (
    <>
      <StripButton
        icon={<Undo2 />}
        text={t('toolStrip.rows.undo')}
        title={t('toolStrip.tools.undo')}
        disabled={!canUndo}
        onClick={undoDrawing}
      />
      <StripButton
        icon={<Redo2 />}
        text={t('toolStrip.rows.redo')}
        title={t('toolStrip.tools.redo')}
        disabled={!canRedo}
        onClick={redoDrawing}
      />
    </>
  )
}
