import { useTranslation } from 'react-i18next'
import { Slider } from '../../ui/index.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import type { ChoicesProps } from './change-settings.ts'
import { Caption, SelectField } from './field.tsx'

const RESOLUTIONS = { viewport: 'resViewport', native: 'resNative', scale50: 'res50', scale100: 'res100', scale200: 'res200' } as const

/** The settings of an export that makes one or more image files. */
export function ImageChoices({ settings: { imageFormat, resolution, jpegQuality }, set }: ChoicesProps) {
  const { t } = useTranslation()
  const { quality } = IMAGE_FORMATS[imageFormat]
  const qualityText = quality && t(quality, { percent: Math.round(jpegQuality * 100) })
  return (
    <>
      <SelectField
        label={t('exportModal.imageFormat')} choices={IMAGE_FORMATS} textOf={(format) => t(IMAGE_FORMATS[format].name)}
        value={imageFormat} onChange={set('imageFormat')}
      />
      <SelectField
        label={t('exportModal.resolution')} choices={RESOLUTIONS} textOf={(choice) => t(`exportModal.${RESOLUTIONS[choice]}`)}
        value={resolution} onChange={set('resolution')}
      />
      {qualityText && (
        <Slider
          label={qualityText} caption={<Caption label={qualityText} />} min={0.5} max={1} step={0.05}
          value={jpegQuality} onChange={set('jpegQuality')}
        />
      )}
    </>
  )
}
