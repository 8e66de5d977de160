import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import { ModeTexts } from './mode-texts.tsx'
import styles from './volume3d-view.module.css'
import { VolumePicture } from './volume-picture.tsx'

/** The volume beside other views of it: to be turned and looked at. */
export function Volume3dPanel({ session, volume }: Pick<VolumeViewProps, 'session' | 'volume'>) {
  const { t } = useTranslation('common')
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed) {
    return (
      <p role="alert" className={`${styles.view} ${styles.failed}`}>
        {t('graphicsFailure.title')}
      </p>
    )
  }
  return (
    <VolumePicture session={session} volume={volume} isLight={false} onFailed={() => setFailed(true)}>
      <ModeTexts />
    </VolumePicture>
  )
}
