import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { suspendStackRendering, viewportIdForSlot } from '../../imaging/index.ts'
import styles from './paused-workspace.module.css'
import { viewportSlots } from '../../session/index.ts'

/** In place of the cells while an advanced window is open. */
export function PausedWorkspace() {
  const { t } = useTranslation('viewer')
  // The cells have gone by now, each after noting how its series was looked at.
  useEffect(() => suspendStackRendering(viewportSlots.getState().series.map((_, slot) => viewportIdForSlot(slot))), [])
  return <p className={styles.paused}>{t('layout.stackDormant')}</p>
}
