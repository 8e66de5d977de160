/*
 * Shows the volume picture with its texts inside another window, and keeps the failure to itself:
 * a local flag replaces the picture with an alert.
 */
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import type { VolumeViewProps } from '../../volume-window/index.ts'
import { ModeTexts } from './mode-texts.tsx'
import styles from './volume3d-view.module.css'
import { VolumePicture } from './volume-picture.tsx'

/** The 3-D view as a panel of another window, without the tools that cut and draw. */
export function Volume3dPanel({ session, volume }: Pick<VolumeViewProps, 'session' | 'volume'>) {
  const { t } = useTranslation('common')
  // Once set, this stays set until the panel is mounted anew. The picture then leaves the tree,
  // which runs its clean-up.
  const [hasFailed, setFailed] = useState(false)
  if (hasFailed) {
    return (
      <p role="alert" className={`${styles.view} ${styles.failed}`}>
        {t('graphicsFailure.title')}
      </p>
    )
  }
  return (
    <VolumePicture session={session} volume={volume} area="mpr" isLight={false} onFailed={() => setFailed(true)}>
      <ModeTexts />
    </VolumePicture>
  )
}
