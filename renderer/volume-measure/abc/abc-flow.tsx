import { Box, RotateCcw, Ruler, Trash2 } from 'lucide-react'
import { useEffect, useEffectEvent, useMemo } from 'react'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { Button, formatMeasured, IconButton, Notice } from '../../ui/index.ts'
import { FlowFoot } from '../cards/flow-foot.tsx'
import { SaveControls } from '../cards/save-controls.tsx'
import { HowTo } from '../how-to/how-to.tsx'
import { layPenDown, takePen } from '../draw/pen.ts'
import { editLesion } from '../measured/edit-lesion.ts'
import { abcFiguresOf, isInPixels, type AbcFigures } from '../measured/lesion-figures.ts'
import { useActiveLesion, useCellElement, useMeasuredCell, usePen, useSpacing, useStack } from '../measured/use-measured-cell.ts'
import { formatCm3 } from '../results/result-text.ts'
import styles from './abc.module.css'
import { HeightCard } from './height-card.tsx'
import { MeasureCard } from './measure-card.tsx'

/** The quick estimate from three lengths: the longest diameter, the one at right angles to it, and the height. */
export function AbcFlow() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.abc' })
  const isReady = useSpacing()?.ok === true
  const { drawing } = useActiveLesion()
  const stack = useStack()
  const figures = useMemo(() => abcFiguresOf(drawing, stack), [drawing, stack])
  const { aMm, bMm } = figures
  const hasMarks = drawing.marks.first !== undefined && drawing.marks.last !== undefined
  const done = [aMm !== undefined, bMm !== undefined, hasMarks].filter(Boolean).length
  useCompletedReport(figures)
  return (
    <>
      <section className={styles.status}>
        <h3>{t('statusLabel')}</h3>
        <span>{t('statusDone', { done })}</span>
        <div aria-hidden>{[0, 1, 2].map((part) => <i key={part} data-filled={part < done || undefined} />)}</div>
      </section>
      <LineCard axis="a" mm={aMm} isReady={isReady} />
      <LineCard axis="b" mm={bMm} isReady={isReady && aMm !== undefined} />
      {isInPixels(drawing, stack) && <Notice tone="error">{t('noPixelSpacing')}</Notice>}
      <HeightCard figures={figures} isReady={isReady} />
      <Result figures={figures} />
      <SaveControls method="abc" />
      <Foot />
    </>
  )
}

type LineCardProps = { readonly axis: 'a' | 'b'; readonly mm: number | undefined; readonly isReady: boolean }

function LineCard({ axis, mm, isReady }: LineCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.abc' })
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { id, drawing } = useActiveLesion()
  const isWaiting = usePen() === axis
  const deleteLine = () => editLesion(cell, id, (now) => {
    const { [axis]: _, ...lines } = now.lines
    return { ...now, lines }
  })
  return (
    <MeasureCard title={t(`${axis}.title`)} help={t(`${axis}.help`)} isDone={mm !== undefined} howTo={<HowTo step={`abc-${axis}`} button="picture" cellElement={element} />}>
      <div className={styles.line}>
        <Button icon={<Ruler />} aria-pressed={isWaiting} className={isWaiting ? styles.armed : ''} disabled={!isReady} onClick={() => takePen(cell, { draws: axis })}>
          {mm === undefined ? t(`${axis}.draw`) : `${axis.toUpperCase()} = ${formatMeasured(mm)} mm · ${t(`${axis}.redraw`)}`}
        </Button>
        {drawing.lines[axis] && <IconButton label={t(`${axis}.delete`)} icon={<Trash2 />} onClick={deleteLine} />}
      </div>
      {isWaiting && <p role="status" className={styles.waiting}>{t('waiting')}</p>}
    </MeasureCard>
  )
}

function Result({ figures: { aMm, bMm, heightMm, volumeCm3 } }: { readonly figures: AbcFigures }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.abc' })
  const lengths = [['A', aMm], ['B', bMm], ['C', heightMm]] as const
  return (
    <section className={styles.result} data-qa="abc-volume">
      <h3>{t('result')}</h3>
      <span><Box aria-hidden />{t('resultTag')}</span>
      <output className={styles.volume} data-known={volumeCm3 !== undefined || undefined}>
        {formatCm3(volumeCm3)}
      </output>
      <p>
        {lengths.map(([axis, mm]) => <span key={axis} data-axis={axis}>{axis}: {mm === undefined ? '—' : `${formatMeasured(mm)} mm`}</span>)}
      </p>
      {volumeCm3 === undefined && <p>{t('resultPending')}</p>}
    </section>
  )
}

function Foot() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.abc' })
  const cell = useMeasuredCell()
  const { id } = useActiveLesion()
  const reset = () => {
    layPenDown(cell)
    editLesion(cell, id, (drawing) => ({ ...drawing, lines: {}, marks: {} }))
    reportUsage({ type: 'volumeMeasured', step: 'reset', method: 'abc' })
  }
  return (
    <FlowFoot note={t('note')}>
      <Button variant="quiet" className={styles.reset} icon={<RotateCcw />} onClick={reset}>{t('reset')}</Button>
    </FlowFoot>
  )
}

function useCompletedReport({ volumeCm3 }: AbcFigures): void {
  const report = useEffectEvent(() => reportUsage({ type: 'volumeMeasured', step: 'completed', method: 'abc' }))
  useEffect(() => {
    if (volumeCm3 !== undefined) report()
  }, [volumeCm3])
}
