/*
 * Shows the part views as toggle buttons with their volumes, and below them the actions for the
 * chosen view. The selection belongs to the caller: a press reports an index, or undefined for the
 * button already pressed, and `selected` then decides what is drawn. While no view is chosen, a
 * hint takes the place of the actions.
 */
import { useTranslation } from 'react-i18next'
import { Button } from '../../ui/index.ts'
import { formatCm3 } from '../results/result-text.ts'
import type { PartView } from './part-views.ts'
import styles from './lesion-preview.module.css'

type PartsListProps = {
  readonly views: readonly PartView[]
  readonly volumeOf: (view: PartView) => number
  /** The index of the chosen view. */
  readonly selected: number | undefined
  readonly onSelect: (index: number | undefined) => void
  readonly onChoose: (action: 'remove' | 'keepOnly') => void
}

export function PartsList({ views, volumeOf, selected, onSelect, onChoose }: PartsListProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.parts' })
  // Relies on the order from `partViewsOf`: index 0 holds the largest part. The other numbers
  // count from 1, so the view at index 1 is called part 2.
  const nameOf = ({ areBits, parts }: PartView, index: number) =>
    areBits ? t('smallBits', { count: parts.length }) : index === 0 ? t('largest') : t('part', { n: index + 1 })
  // Index -1 finds nothing, so without a selection, or with an index past the end of the list,
  // `view` is undefined.
  const view = views[selected ?? -1]
  return (
    <section className={styles.parts}>
      <p>{t('title', { count: views.reduce((sum, { parts }) => sum + parts.length, 0) })}</p>
      <ul aria-label={t('listLabel')}>
        {views.map((each, index) => (
          <li key={index}>
            <button type="button" aria-pressed={index === selected} className={styles.part} onClick={() => onSelect(index === selected ? undefined : index)}>
              <span className={styles.dot} style={{ background: each.color }} />
              <span>{nameOf(each, index)}</span>
              <output>{formatCm3(volumeOf(each))}</output>
            </button>
          </li>
        ))}
      </ul>
      {view ? (
        <div className={styles.actions}>
          <Button onClick={() => onChoose('remove')}>{view.areBits ? t('removeBits') : t('remove')}</Button>
          {!view.areBits && <Button onClick={() => onChoose('keepOnly')}>{t('keepOnly')}</Button>}
        </div>
      ) : (
        <p className={styles.quiet}>{t('hint')}</p>
      )}
    </section>
  )
}
