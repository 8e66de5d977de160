import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { suspendStackRendering, viewportIdForSlot } from '../../imaging/index.ts'
import styles from './paused-workspace.module.css'
import { MAX_VIEWPORT_SLOTS } from '../../viewer/index.ts'

/** In place of the cells while an advanced window is open. */
export function PausedWorkspace() {
  const { t } = useTranslation('viewer')
  // The cells have gone by now, each after noting how its series was looked at.
  useEffect(() => suspendStackRendering(Array.from({ length: MAX_VIEWPORT_SLOTS }, (_, slot) => viewportIdForSlot(slot))), [])
  return <p className={styles.paused}>{t('layout.stackDormant')}</p>
}
