import { ChevronRight, Star } from 'lucide-react'
import type { TFunction } from 'i18next'
import type { MouseEvent } from 'react'
import { useTranslation } from 'react-i18next'
import { jumpToKeyImage, type KeyImage } from '../../session/index.ts'
import { isolated, tooltip } from '../../ui/index.ts'
import { leaveKeysToImage, rowAttributes, type RowProps } from './study-list-items.tsx'
import styles from './study-list.module.css'

type KeyImagesToggleProps = RowProps & { readonly total: number; readonly isOpen: boolean; readonly onToggle: () => void }

/** Opens and closes the list of a study's key images. It stands below the series of the study. */
export function KeyImagesToggle({ total, isOpen, onToggle, ...row }: KeyImagesToggleProps) {
  const { t } = useTranslation()
  return (
    <button
      type="button"
      {...rowAttributes(3, row)}
      aria-expanded={isOpen}
      className={`${styles.keyImage} ${styles.keyImages}`}
      // The second press of a double click would fold the list again.
      onClick={({ detail }) => detail < 2 && onToggle()}
    >
      <ChevronRight aria-hidden />
      <Star aria-hidden className={styles.star} />
      <span>{t('keyImages.section', { total })}</span>
    </button>
  )
}

function textOf({ place, label }: KeyImage, t: TFunction): string {
  if (!place) return t('keyImages.missing')
  const { seriesDescription, phaseIndex, phaseCount } = place.series
  const name = seriesDescription?.trim() || t('studyBrowser.seriesDefault')
  const series = phaseIndex && phaseCount ? `${isolated(name)} - ${t('studyBrowser.phaseRow', { n: phaseIndex, total: phaseCount })}` : name
  const n = place.slice
  return label ? t('keyImages.entryWithLabel', { series, n, label }) : t('keyImages.entry', { series, n })
}

export function KeyImageItem({ image, ...row }: RowProps & { readonly image: KeyImage }) {
  const { t } = useTranslation()
  const { place } = image
  const text = textOf(image, t)
  const choose = (event: MouseEvent<HTMLElement>) => {
    if (!place) return
    jumpToKeyImage(place)
    leaveKeysToImage(event)
  }
  return (
    <button
      type="button"
      {...rowAttributes(4, row)}
      aria-disabled={place ? undefined : true}
      {...tooltip(text)}
      className={styles.keyImage}
      onClick={choose}
    >
      <span>{text}</span>
    </button>
  )
}
