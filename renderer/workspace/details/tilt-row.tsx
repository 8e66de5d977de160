import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { detectGantryTilt } from '#shared/geometry/slices/gantry-tilt.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { setGantryTiltCorrection, tiltChoices, tiltFailureMessageKey } from '../../viewer/index.ts'
import styles from './details-panel.module.css'
import { Row } from './section.tsx'

type TiltRowProps = { readonly seriesInstanceUID: string; readonly slices: readonly InstanceRecord[] }

/** Lets the user choose whether volumes of a series with a tilted gantry are corrected. Shows nothing for other series. */
export function TiltRow({ seriesInstanceUID, slices }: TiltRowProps) {
  const { t } = useTranslation('viewer')
  const { tilted } = detectGantryTilt(slices)
  const choice = useStore(tiltChoices, (choices) => choices.get(seriesInstanceUID))
  if (!tilted) return null
  const failure = tiltFailureMessageKey(choice?.failureReason)
  const isCorrected = choice?.correct === true
  const change = (
    <button type="button" className={styles.link} onClick={() => setGantryTiltCorrection(seriesInstanceUID, !isCorrected)}>
      {t(isCorrected ? 'mpr.gantryTilt.useOriginal' : 'mpr.gantryTilt.correct')}
    </button>
  )
  return <Row label={t('mpr.gantryTilt.detailsLabel')} value={failure ? <span role="status">{t(`mpr.gantryTilt.${failure}`)}</span> : change} />
}
