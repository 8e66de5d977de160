import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Segments } from '../../ui/index.ts'
import { ToolGroup } from '../../volume-window/index.ts'
import { setWindowLevel, viewSettings } from '../state/view-settings.ts'
import { curvedMprPresetsForModality } from '../state/window-presets.ts'
import styles from './curved-mpr-toolbar.module.css'

/** The window that all views share. */
export function WindowGroup({ modality }: { readonly modality: string }) {
  const { t } = useTranslation('viewer')
  const windowLevel = useStore(viewSettings, (state) => state.windowLevel)
  const { center, width } = windowLevel
  const presets = curvedMprPresetsForModality(modality)
  return (
    <ToolGroup label={t('mpr.sections.window')}>
      <div className={styles.presets}>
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
      <NumberField label={t('curvedMpr.wlLabel')} value={center} onChange={(value) => setWindowLevel({ ...windowLevel, center: value })} />
      <NumberField label={t('curvedMpr.wwLabel')} value={width} min={1} onChange={(value) => setWindowLevel({ ...windowLevel, width: value })} />
    </ToolGroup>
  )
}

type NumberFieldProps = { readonly label: string; readonly value: number; readonly min?: number; readonly onChange: (value: number) => void }

/**
 * Takes over the value with each key. The typed text stays until the value changes elsewhere, so that one can begin
 * with a minus sign.
 */
function NumberField({ label, value, min = -Infinity, onChange }: NumberFieldProps) {
  const [typed, setTyped] = useState<{ readonly text: string; readonly value: number }>()
  return (
    // The toolbar keeps presses from taking the keyboard away from the views. A text field needs it.
    <label className={styles.number} onMouseDown={(event) => event.stopPropagation()}>
      {label}
      <input
        type="number"
        min={min}
        value={typed?.value === value ? typed.text : Math.round(value)}
        onChange={({ target }) => {
          const number = Number(target.value)
          const isValid = !target.validity.badInput && Number.isFinite(number) && number >= min
          setTyped({ text: target.value, value: isValid ? number : value })
          if (isValid) onChange(number)
        }}
        onBlur={() => setTyped(undefined)}
      />
    </label>
  )
}
