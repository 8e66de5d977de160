import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { activeCell, useGrid, useScanSession } from '../../session/index.ts'
import { isolated, tooltip } from '../../ui/index.ts'
import { hasSeveralDates, useOverlayPreferences, useShownSeries, whoseImage, type Cell } from '../../viewer/index.ts'
import styles from './whose-cell.module.css'

/** Stands above what a cell shows, be it an image or a report, since cells of two dates or patients look alike. */
export function WhoseCell({ cell }: { readonly cell: Cell }) {
  const { t } = useTranslation('viewer')
  const { patientOnViewportEnabled } = useOverlayPreferences()
  const active = useStore(useGrid((grid) => activeCell(grid) ?? cell).listed)
  const areDatesMixed = useScanSession(({ index }) => index !== null && hasSeveralDates(index))
  const { isOtherPatient, date, name } = whoseImage(useShownSeries(cell), active, areDatesMixed, patientOnViewportEnabled)
  const text = [isOtherPatient && t('layout.otherPatient'), date, name && isolated(name)].filter(Boolean).join(' · ')
  return text && <span className={`${styles.whose} ${isOtherPatient ? styles.other : ''}`} {...tooltip(text)}>{text}</span>
}
