import { useEffect } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { createStore } from 'zustand/vanilla'
import { detectGantryTilt } from '#shared/geometry/slices/gantry-tilt.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { reportUsage } from '../../analytics/index.ts'
import type { TiltCorrectionStatus } from '../../imaging/index.ts'
import { Button, Notice } from '../../ui/index.ts'
import { setGantryTiltCorrection, tiltChoices } from './tilt-choice.ts'
import { gantryTiltAngleBucket, gantryTiltNotice } from './tilt-outcome.ts'

type GantryTiltNoticeProps = {
  readonly seriesInstanceUID: string
  readonly instances: readonly InstanceRecord[]
  /** Whether a volume of the series is being made. */
  readonly isLoading: boolean
  /** What became of the correction in the volume on screen. */
  readonly shown?: TiltCorrectionStatus
}

/** The series whose notice the user has closed. This holds until the page closes. */
const dismissed = createStore<ReadonlySet<string>>(() => new Set())

/** Says that the series was taken with a tilted gantry, and lets the user choose whether this is corrected. */
export function GantryTiltNotice({ seriesInstanceUID, instances, isLoading, shown }: GantryTiltNoticeProps) {
  const { t } = useTranslation('viewer')
  const { tilted, angleDeg } = detectGantryTilt(instances)
  const choice = useStore(tiltChoices, (choices) => choices.get(seriesInstanceUID))
  const isHidden = useStore(dismissed, (series) => series.has(seriesInstanceUID)) || !tilted
  const angleBucket = gantryTiltAngleBucket(angleDeg)
  useEffect(() => {
    if (!isHidden) reportUsage({ type: 'featureUsed', feature: 'gantry_tilt_notice', angleBucket })
  }, [isHidden, angleBucket])
  if (isHidden) return null

  const isWanted = choice?.correct === true
  const { notice, refusal } = gantryTiltNotice({ isLoading, shown, isWanted, failureReason: choice?.failureReason })
  // Without a volume, the correction may be what has failed.
  const canTakeBack = shown ? notice === 'corrected' : isWanted
  return (
    <Notice
      tone={notice === 'corrected' ? 'calm' : 'warning'}
      action={notice !== 'working' && (
        <>
          {!refusal && (
            <Button onClick={() => setGantryTiltCorrection(seriesInstanceUID, !canTakeBack)}>
              {t(canTakeBack ? 'mpr.gantryTilt.useOriginal' : 'mpr.gantryTilt.correct')}
            </Button>
          )}
          <Button onClick={() => dismissed.setState((series) => new Set([...series, seriesInstanceUID]), true)}>{t('mpr.gantryTilt.dismiss')}</Button>
        </>
      )}
    >
      {t(`mpr.gantryTilt.${notice}`, { angle: Math.round(shown?.angleDeg ?? angleDeg) })}
      {refusal && ` ${t(`mpr.gantryTilt.${refusal}`)}`}
    </Notice>
  )
}
