import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { IconButton, KEYS, Slider, useKeys } from '../../ui/index.ts'
import type { Cell } from '../cell/cell.ts'
import { phaseOf, type Phase } from '../state/listed-series.ts'
import { useIsActive } from '../cell/use-cell.ts'
import styles from './phase-bar.module.css'

type PhaseBarProps = { readonly cell: Cell; readonly onChange: (phaseIndex: number) => void }

const [PREVIOUS] = KEYS.cell.phase.presses

/** Lets the user go to another phase of the series. While he drags the slider only the number changes, and the image at the end. */
export function PhaseBar({ cell, onChange }: PhaseBarProps) {
  const phase = useStore(cell.listed, phaseOf)
  const isActive = useIsActive(cell)
  return phase && <Bar {...phase} isActive={isActive} onChange={onChange} />
}

function Bar({ phaseIndex, phaseCount, availableCount, isActive, onChange }: Phase & Pick<PhaseBarProps, 'onChange'> & { readonly isActive: boolean }) {
  const { t } = useTranslation('viewer')
  const [dragged, setDragged] = useState<number>()
  const disabled = availableCount < 2
  const shown = dragged ?? phaseIndex

  const ask = (phase: number) => {
    if (!disabled && phase !== phaseIndex && phase >= 1 && phase <= phaseCount) onChange(phase)
  }
  // The keys are taken even if there is no other phase, because the browser would leave the page at Alt+Left.
  useKeys('cell', { phase: (press) => ask(phaseIndex + (press === PREVIOUS ? -1 : 1)) }, isActive)

  return (
    <div role="group" aria-label={t('phase.group')} aria-disabled={disabled} className={styles.bar} data-on-image data-repeats>
      <IconButton
        label={t('phase.prev')}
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
        disabled={disabled || shown >= phaseCount}
        icon={<ChevronRight />}
        onClick={() => ask(phaseIndex + 1)}
      />
      <span className={styles.label}>{t('phase.label', { n: shown, total: phaseCount })}</span>
    </div>
  )
}
