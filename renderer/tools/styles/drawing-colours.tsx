import { useTranslation } from 'react-i18next'
import { ColourChoice } from '../../ui/index.ts'
import { COLOUR_PRESETS } from './colour-presets.ts'

type DrawingColoursProps = {
  /** Names what has this colour, such as "Measurements". */
  readonly label: string
  readonly value: string
  readonly onChange: (hex: string) => void
}

export function DrawingColours({ label, value, onChange }: DrawingColoursProps) {
  const { t, i18n } = useTranslation('viewer')
  const kind = label.toLocaleLowerCase(i18n.language)
  return (
    <ColourChoice
      label={t('colors.ariaGroup', { label })}
      presets={COLOUR_PRESETS.map(({ id, hex }) => {
        const name = t(`colors.preset.${id}`)
        return { hex, name, label: t('colors.ariaPreset', { label, preset: name }) }
      })}
      custom={{ name: t('colors.customTitle', { kind }), label: t('colors.ariaCustom', { kind }) }}
      value={value}
      onChange={onChange}
    />
  )
}
