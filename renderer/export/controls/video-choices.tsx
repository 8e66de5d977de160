import { useTranslation } from 'react-i18next'
import { Slider } from '../../ui/index.ts'
import { VIDEO_FORMATS } from '../formats/video-formats.ts'
import type { ChoicesProps } from './change-settings.ts'
import styles from './export-dialog.module.css'
import { Caption, SelectField } from './field.tsx'

const RESOLUTIONS = { '1080p': 'video1080', '4k': 'video4k' } as const

/** The settings of an export that makes a video. */
export function VideoChoices({ settings: { videoFormat, videoResolution = '1080p', fps: wanted }, set, usualFps }: ChoicesProps & { readonly usualFps: number }) {
  const { t } = useTranslation()
  const fps = wanted ?? usualFps
  const speed = t('exportModal.playbackSpeed', { fps })
  return (
    <>
      <div>
        <SelectField
          label={t('exportModal.videoFormat')} choices={VIDEO_FORMATS} textOf={(format) => t(VIDEO_FORMATS[format].name)}
          value={videoFormat} onChange={set('videoFormat')}
        />
        <p className={styles.hint}>{t(VIDEO_FORMATS[videoFormat].hint)}</p>
      </div>
      <SelectField
        label={t('exportModal.resolution')} choices={RESOLUTIONS} textOf={(choice) => t(`exportModal.${RESOLUTIONS[choice]}`)}
        value={videoResolution} onChange={set('videoResolution')}
      />
      <Slider
        label={speed} caption={<Caption label={speed} hint={t('exportModal.playbackHint')} />}
        // A film may play faster or slower on screen than the slider usually goes.
        min={Math.min(2, usualFps)} max={Math.max(30, usualFps)} value={fps} onChange={set('fps')}
      />
    </>
  )
}
