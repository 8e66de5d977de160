import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { IconButton } from '../../ui/index.ts'
import styles from './phase-bar.module.css'
import { matchPhaseShortcut } from './phase-shortcut.ts'

type PhaseBarProps = {
  /** 1-based. */
  readonly phaseIndex: number
  readonly phaseCount: number
  /** Phases that are present in the study. */
  readonly availableCount: number
  readonly isActive: boolean
  readonly onChange: (phaseIndex: number) => void
}

/** Moves a cell between the phases of its series. Dragging only shows the number; letting go changes the image. */
export function PhaseBar({ phaseIndex, phaseCount, availableCount, isActive, onChange }: PhaseBarProps) {
  const { t } = useTranslation('viewer')
  const [dragged, setDragged] = useState<number>()
  const disabled = availableCount < 2
  const shown = dragged ?? phaseIndex

  const ask = (phase: number) => {
    if (!disabled && phase !== phaseIndex && phase >= 1 && phase <= phaseCount) onChange(phase)
  }
  usePhaseKeys(isActive, (by) => ask(phaseIndex + by))

  const drop = () => {
    if (dragged === undefined) return
    setDragged(undefined)
    ask(dragged)
  }
  return (
    <div role="group" aria-label={t('phase.group')} aria-disabled={disabled} className={styles.bar}>
      <IconButton
        label={t('phase.prev')}
        shortcut="Alt+←"
        disabled={disabled || shown <= 1}
        icon={<ChevronLeft />}
        onClick={() => ask(phaseIndex - 1)}
      />
      <input
        type="range"
        aria-label={t('phase.slider')}
        min={1}
        max={phaseCount}
        step={1}
        value={shown}
        disabled={disabled}
        onPointerDown={() => setDragged(phaseIndex)}
        onChange={(event) => {
          const phase = event.target.valueAsNumber
          if (dragged === undefined) ask(phase)
          else setDragged(phase)
        }}
        onPointerUp={drop}
        onLostPointerCapture={drop}
      />
      <IconButton
        label={t('phase.next')}
        shortcut="Alt+→"
        disabled={disabled || shown >= phaseCount}
        icon={<ChevronRight />}
        onClick={() => ask(phaseIndex + 1)}
      />
      <span className={styles.label}>{t('phase.label', { n: shown, total: phaseCount })}</span>
    </div>
  )
}

/** Before all other handlers, and also when there is nowhere to go: elsewhere Alt+Left leaves the page. */
function usePhaseKeys(isActive: boolean, onStep: (by: 1 | -1) => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const direction = matchPhaseShortcut(event)
    if (!direction) return
    event.preventDefault()
    event.stopImmediatePropagation()
    onStep(direction === 'next' ? 1 : -1)
  })
  useEffect(() => {
    if (!isActive) return
    const listen = (event: KeyboardEvent) => onKeyDown(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [isActive])
}
