import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { lengthUnitOf, seriesOfImage, type ImageId } from '../../imaging/index.ts'
import { Button } from '../../ui/index.ts'
import styles from './calibration.module.css'
import { calibrations, resetCalibration, startCalibration } from './calibrations.ts'

/** Calibrates the series that this image belongs to. Shows nothing if the file itself says how large a pixel is. */
export function CalibrationControl({ imageId = '' }: { readonly imageId?: ImageId }) {
  const { t } = useTranslation('viewer')
  const { bySeries, awaited } = useStore(calibrations)
  const series = seriesOfImage(imageId)
  if (!series || lengthUnitOf(imageId) !== 'px') return null
  const isCalibrated = bySeries.has(series)
  const isAwaited = awaited === series
  return (
    <section className={styles.control}>
      <h3>{t('details.calibrationTitle')}</h3>
      <p>{t(isCalibrated ? 'details.calibrationActive' : 'details.calibrationHint')}</p>
      {isCalibrated ? (
        <Button onClick={() => resetCalibration(series)}>{t('details.calibrationReset')}</Button>
      ) : (
        <Button disabled={isAwaited} onClick={() => startCalibration(series)}>
          {t(isAwaited ? 'details.calibrationDrawing' : 'details.calibrationStart')}
        </Button>
      )}
    </section>
  )
}
