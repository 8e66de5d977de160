import { useEffect, useState, type ComponentType } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { AdvancedViewerSession } from '#shared/window-records.ts'
import type { SeriesVolume } from '../../imaging/index.ts'
import { Button, MessageModal, Notice, ProgressBar } from '../../ui/index.ts'
import { GantryTiltNotice } from '../../viewer/index.ts'
import { useAdvancedSession } from '../load/advanced-session.ts'
import { openVolume, type VolumeLoad, type VolumeWish } from '../load/volume-load.ts'
import styles from './volume-window.module.css'

export type VolumeViewProps = {
  readonly session: AdvancedViewerSession
  readonly volume: SeriesVolume
  /** Back to the main window. */
  readonly onExit: () => void
  /** The volume cannot be shown. */
  readonly onFailed: () => void
}

type VolumeWindowProps = VolumeWish & {
  readonly Toolbar: ComponentType<VolumeViewProps>
  readonly View: ComponentType<VolumeViewProps>
}

const closeWindow = () => void vexa.closeAdvancedWindow()

/** A window on the volume of one series: from the main window's order, through loading, to its views. */
export function VolumeWindow(props: VolumeWindowProps) {
  const { t } = useTranslation('common')
  const session = useAdvancedSession(props.kind)
  if (!session) return <p className={styles.waiting}>{t('viewer.loading')}</p>
  // The same series again, and nothing new in it: whatever stands here stays.
  return <OpenedSeries key={`${session.seriesInstanceUID} ${session.instances.length}`} session={session} {...props} />
}
