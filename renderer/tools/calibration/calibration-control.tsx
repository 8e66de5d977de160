import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button } from '../../ui/index.ts'
import styles from './calibration.module.css'
import { calibrations, startCalibration, type CalibratedSeries } from './calibrations.ts'

type CalibrationControlProps = {
  readonly series: CalibratedSeries | null
  /** Whether the image on screen is calibrated. */
  readonly isCalibrated: boolean
  readonly onReset: () => void
  /** Whether there is no image on which the user could draw a line. */
  readonly disabled?: boolean
}

export function CalibrationControl({ series, isCalibrated, onReset, disabled = false }: CalibrationControlProps) {
  const { t } = useTranslation('viewer')
  const awaited = useStore(calibrations, (state) => state.awaited)
  const isAwaited = series !== null && awaited?.seriesUID === series.seriesUID
  return (
    <section className={styles.control}>
      <h3>{t('details.calibrationTitle')}</h3>
      <p>{t(isCalibrated ? 'details.calibrationActive' : 'details.calibrationHint')}</p>
      {isCalibrated ? (
        <Button disabled={disabled} onClick={onReset}>{t('details.calibrationReset')}</Button>
      ) : (
        <Button disabled={disabled || isAwaited} onClick={() => series && startCalibration(series)}>
          {t(isAwaited ? 'details.calibrationDrawing' : 'details.calibrationStart')}
        </Button>
      )}
    </section>
  )
}
