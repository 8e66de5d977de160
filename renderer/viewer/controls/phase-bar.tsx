import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton, KEYS, pressLabel, Slider, useKeys } from '../../ui/index.ts'
import styles from './phase-bar.module.css'

type PhaseBarProps = {
  /** 1-based. */
  readonly phaseIndex: number
  readonly phaseCount: number
  /** Phases that are present in the study. */
  readonly availableCount: number
  readonly isActive: boolean
  readonly onChange: (phaseIndex: number) => void
}

const [PREVIOUS, NEXT] = KEYS.cell.phase.presses

/** Moves a cell between the phases of its series. Dragging only shows the number; letting go changes the image. */
export function PhaseBar({ phaseIndex, phaseCount, availableCount, isActive, onChange }: PhaseBarProps) {
  const { t } = useTranslation('viewer')
  const [dragged, setDragged] = useState<number>()
  const disabled = availableCount < 2
  const shown = dragged ?? phaseIndex

  const ask = (phase: number) => {
    if (!disabled && phase !== phaseIndex && phase >= 1 && phase <= phaseCount) onChange(phase)
  }
  // Also where there is nowhere to go: elsewhere Alt+Left leaves the page.
  useKeys('cell', { phase: (press) => ask(phaseIndex + (press === PREVIOUS ? -1 : 1)) }, isActive)

  return (
    <div role="group" aria-label={t('phase.group')} aria-disabled={disabled} className={styles.bar}>
      <IconButton
        label={t('phase.prev')}
        shortcut={pressLabel(PREVIOUS, t)}
        disabled={disabled || shown <= 1}
        icon={<ChevronLeft />}
        onClick={() => ask(phaseIndex - 1)}
      />
      <div className={styles.slider}>
        <Slider
          label={t('phase.slider')}
          min={1}
          max={phaseCount}
          value={shown}
          disabled={disabled}
          onChange={setDragged}
          onCommit={(phase) => {
            setDragged(undefined)
            ask(phase)
          }}
        />
      </div>
      <IconButton
        label={t('phase.next')}
        shortcut={pressLabel(NEXT, t)}
        disabled={disabled || shown >= phaseCount}
        icon={<ChevronRight />}
        onClick={() => ask(phaseIndex + 1)}
      />
      <span className={styles.label}>{t('phase.label', { n: shown, total: phaseCount })}</span>
    </div>
  )
}
