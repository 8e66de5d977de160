import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button } from '../../ui/index.ts'
import styles from './calibration.module.css'
import { calibrations, resetCalibration, startCalibration, type CalibratedSeries } from './calibrations.ts'

type CalibrationControlProps = {
  readonly series: CalibratedSeries | null
  /** Whether there is no image on which the user could draw a line. */
  readonly disabled?: boolean
}

export function CalibrationControl({ series, disabled = false }: CalibrationControlProps) {
  const { t } = useTranslation('viewer')
  const { bySeries, awaited } = useStore(calibrations)
  const isCalibrated = series !== null && bySeries.has(series.seriesUID)
  const isAwaited = series !== null && awaited?.seriesUID === series.seriesUID
  return (
    <section className={styles.control}>
      <h3>{t('details.calibrationTitle')}</h3>
      <p>{t(isCalibrated ? 'details.calibrationActive' : 'details.calibrationHint')}</p>
      {isCalibrated ? (
        <Button disabled={disabled} onClick={() => resetCalibration(series)}>{t('details.calibrationReset')}</Button>
      ) : (
        <Button disabled={disabled || isAwaited} onClick={() => series && startCalibration(series)}>
          {t(isAwaited ? 'details.calibrationDrawing' : 'details.calibrationStart')}
        </Button>
      )}
    </section>
  )
}
