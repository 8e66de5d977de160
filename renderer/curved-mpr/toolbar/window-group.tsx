import { useState, type MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { parseNumber, Segments } from '../../ui/index.ts'
import { ToolGroup } from '../../volume-window/index.ts'
import { setWindowLevel, viewSettings } from '../state/view-settings.ts'
import { curvedMprPresetsForModality } from '../state/window-presets.ts'
import styles from './curved-mpr-toolbar.module.css'

/** The window that all views share. */
export function WindowGroup({ modality }: { readonly modality: string }) {
  const { t } = useTranslation('viewer')
  const windowLevel = useStore(viewSettings, (state) => state.windowLevel)
  const unit = useStore(viewSettings, (state) => state.unit)
  const { center, width } = windowLevel
  const presets = curvedMprPresetsForModality(modality)
  /** A reference view may have got a window of its own since. A press on the preset that is marked already takes that back. */
  const applyAgain = ({ target }: MouseEvent) => {
    if ((target as Element).closest('[aria-checked="true"]')) setWindowLevel({ ...windowLevel })
  }
  return (
    <ToolGroup label={t('mpr.sections.window')}>
      <div className={styles.presets} onClickCapture={applyAgain}>
        <Segments
          label={t('mpr.sections.window')}
          options={presets.map(({ id }) => ({ id, name: t(`curvedMpr.wlPresets.${id}`) }))}
          value={presets.find((preset) => preset.center === center && preset.width === width)?.id}
          onChange={(id) => {
            const preset = presets.find((each) => each.id === id)!
            setWindowLevel({ center: preset.center, width: preset.width })
          }}
        />
      </div>
      <NumberField label={t('curvedMpr.wlLabel')} value={center} unit={unit} onChange={(value) => setWindowLevel({ ...windowLevel, center: value })} />
      <NumberField label={t('curvedMpr.wwLabel')} value={width} unit={unit} min={unit} onChange={(value) => setWindowLevel({ ...windowLevel, width: value })} />
    </ToolGroup>
  )
}

type NumberFieldProps = { readonly label: string; readonly value: number; readonly unit: number; readonly min?: number; readonly onChange: (value: number) => void }

const STEPS: Readonly<Record<string, number>> = { ArrowUp: 1, ArrowDown: -1 }

/**
 * Takes over the value with each key. The typed text stays until the value changes elsewhere, so that one can begin
 * with a minus sign. The browser's own field for numbers leaves out the comma, and so makes 15 of "1,5".
 */
function NumberField({ label, value, unit, min = -Infinity, onChange }: NumberFieldProps) {
  const decimals = Math.min(9, Math.max(0, Math.ceil(-Math.log10(unit))))
  const written = (number: number) => String(Number(number.toFixed(decimals)))
  const [typed, setTyped] = useState<{ readonly text: string; readonly value: number }>()
  const type = (text: string) => {
    const number = text.trim() === '' ? 0 : parseNumber(text)
    const isValid = number !== undefined && number >= min
    setTyped({ text, value: isValid ? number : value })
    if (isValid) onChange(number)
  }
  return (
    // The toolbar keeps presses from taking the keyboard away from the views. A text field needs it.
    <label className={styles.number} onMouseDown={(event) => event.stopPropagation()}>
      {label}
      <input
        inputMode="decimal"
        value={typed?.value === value ? typed.text : written(value)}
        onChange={({ target }) => type(target.value)}
        onKeyDown={({ key }) => key in STEPS && type(written(Math.round(value / unit + STEPS[key]!) * unit))}
        onBlur={() => setTyped(undefined)}
      />
    </label>
  )
}
