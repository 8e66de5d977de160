import { Toggle } from '@base-ui/react/toggle'
import { ToggleGroup } from '@base-ui/react/toggle-group'
import styles from './colour-choice.module.css'
import { tooltip } from './tooltip.tsx'

type ColourChoiceProps = {
  readonly label: string
  /** Each colour has a `name` for its tooltip and a `label` as its accessible name. */
  readonly presets: readonly { readonly hex: string; readonly name: string; readonly label: string }[]
  readonly custom: { readonly name: string; readonly label: string }
  /** The chosen colour, as "#" and six hex digits. */
  readonly value: string
  /** Called with each movement in the system's colour dialog, too. */
  readonly onChange: (hex: string) => void
}

/** Offers a few colours to press, and a way to any other. */
export function ColourChoice({ label, presets, custom, value, onChange }: ColourChoiceProps) {
  const chosen = value.toUpperCase()
  const isCustom = presets.every(({ hex }) => hex.toUpperCase() !== chosen)
  return (
    <div role="group" aria-label={label} className={styles.choice}>
      <ToggleGroup className={styles.presets} value={[chosen]} onValueChange={([next]) => next !== undefined && onChange(next)}>
        {presets.map((preset) => (
          <Toggle
            key={preset.hex}
            value={preset.hex.toUpperCase()}
            aria-label={preset.label}
            className={styles.swatch}
            style={{ background: preset.hex }}
            {...tooltip(preset.name)}
          />
        ))}
      </ToggleGroup>
      <input
        type="color"
        aria-label={custom.label}
        value={value}
        className={styles.custom}
        data-pressed={isCustom || undefined}
        onChange={(event) => onChange(event.target.value)}
        {...tooltip(custom.name)}
      />
    </div>
  )
}
