import { Redo2, Trash2, Undo2 } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { clearDrawings, history } from '../drawings/drawings.ts'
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
  const lastStep = useStore(history, ({ undo }) => undo.at(-1))
  const [cleared, setCleared] = useState<{ readonly elsewhere: number; readonly step: typeof lastStep }>()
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
          const elsewhere = clearDrawings(cell.viewportId, tools)
          setCleared({ elsewhere, step: history.getState().undo.at(-1) })
          if (section === 'measure') cell.clearWarning()
        }}
      />
      {cleared && cleared.elsewhere > 0 && cleared.step === lastStep && (
        <p role="status" className={`${styles.wide} ${styles.note}`}>{t('toolStrip.clearedElsewhere', { count: cleared.elsewhere })}</p>
      )}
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
