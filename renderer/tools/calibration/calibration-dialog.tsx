import { useId, useState } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Dialog, formatNumber } from '../../ui/index.ts'
import styles from './calibration.module.css'
import { calibrations, cancelCalibration, finishCalibration } from './calibrations.ts'

/** Asks for the true length of the line that the user has drawn to calibrate a series. Each window needs it only once. */
export function CalibrationDialog() {
  const line = useStore(calibrations, (state) => state.line)
  return line && <TrueLengthDialog {...line} />
}

function TrueLengthDialog({ length, unit }: { readonly length: number; readonly unit: string }) {
  const { t } = useTranslation('viewer')
  const [text, setText] = useState('')
  const [isRefused, setIsRefused] = useState(false)
  const formId = useId()
  const errorId = useId()

  const submit = () => {
    // A comma stands before the decimals in any language: a length of "12,500" is never twelve metres.
    const mm = Number(text.replace(',', '.'))
    if (mm > 0 && mm < Infinity) finishCalibration(mm)
    else setIsRefused(true)
  }
  return (
    <Dialog
      title={t('calibration.title')}
      closeLabel={t('calibration.close')}
      onClose={cancelCalibration}
      actions={
        <>
          <Button onClick={cancelCalibration}>{t('calibration.cancel')}</Button>
          <Button variant="primary" type="submit" form={formId}>{t('calibration.apply')}</Button>
        </>
      }
    >
      <form
        id={formId}
        className={styles.form}
        onSubmit={(event) => {
          event.preventDefault()
          submit()
        }}
      >
        <p>{t('calibration.prompt', { measured: formatNumber(length, { decimals: 1 }), unit })}</p>
        <label>
          {t('calibration.mmLabel')}
          <input
            inputMode="decimal"
            value={text}
            aria-invalid={isRefused}
            aria-describedby={isRefused ? errorId : undefined}
            onChange={(event) => {
              setText(event.target.value)
              setIsRefused(false)
            }}
          />
        </label>
        {isRefused && <p id={errorId} role="alert" className={styles.error}>{t('calibration.invalidMm')}</p>}
      </form>
    </Dialog>
  )
}
