import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { Button, formatMeasured, formatNumber, IconButton, Slider } from '../../ui/index.ts'
import { HowTo } from '../how-to/how-to.tsx'
import { editLesion } from '../measured/edit-lesion.ts'
import type { AbcFigures } from '../measured/lesion-figures.ts'
import { Halves } from '../cards/halves.tsx'
import { useActiveLesion, useCellElement, useMeasuredCell, useSlice, useStack } from '../measured/use-measured-cell.ts'
import styles from './abc.module.css'
import { MeasureCard } from './measure-card.tsx'
import { buildAbc2SliceTicks } from './slice-ticks.ts'

type HeightCardProps = { readonly figures: AbcFigures; readonly isReady: boolean }

/** The user marks the first and the last slice of the lesion here. */
export function HeightCard({ figures: { sliceCount, heightMm }, isReady }: HeightCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.abc.c' })
  const cell = useMeasuredCell()
  const { showSlice } = cell
  const element = useCellElement()
  const { slice, total } = useSlice()
  const { id, drawing: { marks } } = useActiveLesion()
  const stack = useStack()
  const [first, last] = [marks.first, marks.last].map((uid) => {
    const index = uid === undefined ? undefined : stack.indices.get(uid)
    return index === undefined ? undefined : index + 1
  })
  const canStep = isReady && total > 0 && slice > 0
  const mark = (end: 'first' | 'last') => {
    const uid = stack.images[slice - 1]?.uid
    if (uid) editLesion(cell, id, (drawing) => ({ ...drawing, marks: { ...drawing.marks, [end]: uid } }))
  }
  return (
    <MeasureCard title={t('title')} help={t('help')} isDone={marks.first !== undefined && marks.last !== undefined} howTo={<HowTo step="abc-c" button="picture" cellElement={element} />}>
      <p className={styles.formula}>
        {sliceCount && heightMm
          ? t('valueFormula', { count: sliceCount, spacing: formatNumber(heightMm / sliceCount, { decimals: 2 }), height: formatMeasured(heightMm) })
          : t('valuePending')}
      </p>
      <div className={styles.steps}>
        <IconButton label={t('prevSlice')} icon={<ChevronLeft />} disabled={!canStep || slice <= 1} onClick={() => showSlice(slice - 1)} />
        <output>{t('current', { slice: slice || '—', total: total || '—' })}</output>
        <IconButton label={t('nextSlice')} icon={<ChevronRight />} disabled={!canStep || slice >= total} onClick={() => showSlice(slice + 1)} />
      </div>
      <div>
        <Slider label={t('sliceSlider')} min={1} max={Math.max(total, 2)} value={Math.max(slice, 1)} disabled={!canStep || total < 2} onChange={showSlice} />
        <div className={styles.ticks} aria-hidden>
          {buildAbc2SliceTicks({ total, current: slice, first, last }).map((tick, index) => <i key={index} data-tick={tick} />)}
        </div>
      </div>
      <Halves>
        {([['first', t('markFirst'), first], ['last', t('markLast'), last]] as const).map(([end, text, marked]) => (
          <Button key={end} aria-pressed={marked !== undefined} disabled={!isReady || slice < 1} onClick={() => mark(end)}>
            {`${text} ·\u00a0${marked ?? '—'}`}
          </Button>
        ))}
      </Halves>
    </MeasureCard>
  )
}
