import { useId, useState, type KeyboardEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { VoiWindow } from '#shared/windows/window-records.ts'
import { formatNumber, isMeantEverywhere, parseNumber } from '../../ui/index.ts'
import type { Cell, Live, LiveImage } from '../../viewer/index.ts'
import styles from './details-panel.module.css'
import { Section } from './section.tsx'

type WindowSectionProps = {
  readonly cell: Cell | null
  readonly image: Live<LiveImage>
  readonly hasWindow: boolean
  /** Whether the cell shows something that never has a window. Otherwise the last numbers stay until the next image is there. */
  readonly isBlank: boolean
}

/** The numbers in the fields as long as there is no window. */
const USUAL: VoiWindow = { wl: 40, ww: 400 }

/** Shows the window as numbers and lets the user type others. */
export function WindowSection({ cell, image, hasWindow, isBlank }: WindowSectionProps) {
  const { t } = useTranslation('viewer')
  const voi = useStore(image, (shown) => shown.voi)
  const [last, setLast] = useState(voi ?? USUAL)
  if (voi && voi !== last) setLast(voi)
  const { wl, ww } = last
  return (
    <Section title={t('details.windowLevel')}>
      <div className={styles.fields}>
        <NumericField
          label={t('details.wlExact')}
          value={isBlank ? undefined : wl}
          of={last}
          refusal={t('details.wlInvalid')}
          disabled={!hasWindow}
          onCommit={(wl) => cell?.look.enterWindow({ wl })}
        />
        <NumericField
          label={t('details.wwExact')}
          value={isBlank ? undefined : ww}
          of={last}
          isPositive
          refusal={t('details.wwInvalid')}
          disabled={!hasWindow}
          onCommit={(ww) => cell?.look.enterWindow({ ww })}
        />
      </div>
      {hasWindow && <p className={styles.hint}>{t('details.wlSummary', { wl: formatNumber(wl), ww: formatNumber(ww) })}</p>}
    </Section>
  )
}

type NumericFieldProps = {
  readonly label: string
  readonly value: number | undefined
  /** Whatever the user has typed is discarded once this is another object. */
  readonly of: object
  readonly isPositive?: boolean
  /** The message for a text that is no valid number. The old value then stays. */
  readonly refusal: string
  readonly disabled: boolean
  readonly onCommit: (value: number) => void
}

type Entry = { readonly of: object; readonly text?: string; readonly isRefused: boolean }

function NumericField({ label, value, of, isPositive = false, refusal, disabled, onCommit }: NumericFieldProps) {
  const errorId = useId()
  const [entry, setEntry] = useState<Entry>()
  // The same window may come back later, and must not bring the old message with it.
  if (entry && entry.of !== of) setEntry(undefined)
  const { text, isRefused = false }: Partial<Entry> = entry ?? {}
  const commit = () => {
    // A field that was only visited must change nothing, since its number may be rounded.
    if (text === undefined) return
    const typed = text.trim() ? parseNumber(text) : 0
    const isGood = typed !== undefined && (typed > 0 || !isPositive)
    setEntry({ of, isRefused: !isGood })
    if (isGood) onCommit(typed)
  }
  return (
    <div>
      <label>
        {label}
        <input
          inputMode="decimal"
          value={text ?? (value === undefined ? '' : formatNumber(value))}
          placeholder="—"
          disabled={disabled}
          aria-invalid={isRefused}
          aria-describedby={isRefused ? errorId : undefined}
          onChange={(event) => setEntry({ of, text: event.target.value, isRefused })}
          // A copy of the image has the window that was typed.
          onKeyDown={(event: KeyboardEvent) => (event.key === 'Enter' || isMeantEverywhere(event)) && commit()}
          onBlur={commit}
        />
      </label>
      {isRefused && <p id={errorId} role="alert" className={styles.error}>{refusal}</p>}
    </div>
  )
}
