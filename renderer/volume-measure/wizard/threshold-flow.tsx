import { Fragment, useEffect, useEffectEvent, useMemo, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { Button, formatNumber, Notice } from '../../ui/index.ts'
import { FlowFoot } from '../cards/flow-foot.tsx'
import { NoticeInView } from '../cards/notice-in-view.tsx'
import { HowTo } from '../how-to/how-to.tsx'
import { changeHand } from '../draw/pen.ts'
import { changeLesion, NOTHING_DRAWN, type Wizard, type WizardStep } from '../../lesions/index.ts'
import { useLesions, useStack } from '../measured/use-measured-cell.ts'
import { sliceVolumeOf } from '../measured/lesion-figures.ts'
import { cm3Digits } from '../results/result-text.ts'
import { BoxCard } from './steps/box-card.tsx'
import { CorrectionCard } from './steps/correction-card.tsx'
import { GrowCard } from './steps/grow-card.tsx'
import { RangeCard } from './steps/range-card.tsx'
import { SeedCard } from './steps/seed-card.tsx'
import { StepCard } from './steps/step-card.tsx'
import { isInHu, lesionOf, reportStep, tell, wizardIn, wizardOf, type Flow } from './run/flow.ts'
import { abandonGrow } from './run/grow-lesion.ts'
import { hasBox } from './run/next-wizard.ts'
import { WizardOnImage } from './on-image/wizard-on-image.tsx'
import { decimalsWithin } from './run/range-bounds.ts'
import { resetFlow } from './run/reset-flow.ts'
import styles from './threshold-flow.module.css'

type AutoStep = 'seed' | 'range' | 'box' | 'grow' | 'correct'

type ThresholdFlowProps = {
  /** The component keeps state for one lesion, so give it a key that changes with the lesion. */
  readonly flow: Flow
  /** True if the distance between the slices is known. */
  readonly isReady: boolean
  /** The picture that stands for the method. */
  readonly picture?: ReactNode
  /** Shown below the cards: volume, 3-D view and saving, once there is a result. */
  readonly result?: ReactNode
  readonly cellElement: Element | null
  /** Called when the user wants to correct the outlines slice by slice. */
  readonly onCorrectWithSlice: () => void
}

/**
 * The semi-automatic method. The user sets a seed, a range of values and a box, the lesion grows from these, and the
 * user corrects it.
 */
export function ThresholdFlow({ flow, isReady, picture, result, cellElement, onCorrectWithSlice }: ThresholdFlowProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto' })
  const wizard = useLesions((list) => wizardIn(list, flow))
  const { step, seed, range, error, cut, leftOut } = wizard
  const figures = useFigures(flow)
  const summaries = useSummaries(flow, wizard, figures)
  const [shown, setShown] = useState({ step, seed, expanded: step })
  // A card that the user has opened stays open until the method moves on to another step, or begins again from a new seed.
  if (shown.step !== step || shown.seed !== seed) setShown({ step, seed, expanded: step })
  useLeaving(flow)
  useOwnBrush(flow)
  useCompletedReport(flow, step === 5 ? figures : undefined)

  const openSlice = () => {
    reportStep(flow, { step: 'correction_used', tool: 'pen' })
    onCorrectWithSlice()
  }
  // If the user opens an earlier step and confirms it unchanged, the method stays at its step. The next card must open
  // all the same.
  const open = (expanded: WizardStep) => setShown({ step, seed, expanded })
  const shared = { flow, wizard, isReady }
  const cards = [
    { id: 'seed', title: t('seed.title'), isDone: seed !== null, body: <SeedCard {...shared} picture={picture} /> },
    { id: 'range', title: t('range.title'), isDone: step > 2 && range !== null, body: <RangeCard {...shared} onContinue={() => open(3)} /> },
    { id: 'box', title: t('box.stepTitle'), isDone: step > 3 && hasBox(wizard), body: <BoxCard {...shared} onContinue={() => open(4)} /> },
    { id: 'grow', title: t('grow.title'), isDone: step > 4 && wizard.grownSlices > 0, body: <GrowCard {...shared} onGrown={() => open(5)} /> },
    {
      id: 'correct', title: t('correct.title'), isDone: summaries.correct !== undefined,
      body: <CorrectionCard flow={flow} isReady={isReady} onOpenSlice={openSlice} />,
    },
  ] as const
  return (
    <div className={styles.flow}>
      <WizardOnImage flow={flow} />
      {cards.map(({ id, title, isDone, body }, index) => {
        const number = (index + 1) as WizardStep
        const isExpanded = shown.expanded === number
        return (
          <Fragment key={id}>
            <StepCard
              number={number} title={title} isOpen={step >= number} isDone={isDone} isExpanded={isExpanded} summary={summaries[id]}
              howTo={<HowTo step={`auto-${id}`} button="sign" cellElement={cellElement} />} onExpand={() => open(number)}
            >
              {body}
            </StepCard>
            {id === 'grow' && !error && leftOut.length > 0 && step === 5 && (
              <Notice tone="warning">{t('grow.leftOut', { count: leftOut.length, slices: leftOut.join(', ') })}</Notice>
            )}
            {id === 'grow' && !error && cut && step === 5 && <Notice tone="warning">{t('grow.cut', { first: cut[0], last: cut[1] })}</Notice>}
          </Fragment>
        )
      })}
      {result}
      {error && <NoticeInView key={error} tone="error">{t(`errors.${error}`)}</NoticeInView>}
      <FlowFoot note={t('note')}>
        <Button variant="quiet" disabled={wizard.busy === 'growing'} onClick={() => resetFlow(flow)}>{t('reset')}</Button>
      </FlowFoot>
    </div>
  )
}

type Figures = { readonly slices: number; readonly volumeCm3: number | undefined }

/** The number of outlines and their volume, no matter how the outlines were made. */
function useFigures(flow: Flow): Figures {
  const stack = useStack()
  const lesion = useLesions((list) => lesionOf(list, flow))
  const { drawing = NOTHING_DRAWN, interpolates = true } = lesion ?? {}
  return useMemo(() => {
    const { outlinedCount = 0, volumeCm3 } = sliceVolumeOf({ drawing, interpolates }, stack) ?? {}
    return { slices: outlinedCount, volumeCm3 }
  }, [drawing, stack, interpolates])
}

/** The result of each step in words. Steps without a result are absent. */
function useSummaries(flow: Flow, wizard: Wizard, { slices, volumeCm3 }: Figures): Readonly<Partial<Record<AutoStep, string>>> {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.auto' })
  const { indices } = useStack()
  const { seed, range, bounds, grownSlices } = wizard
  const ends = (of: NonNullable<Wizard['range']>) => {
    const text = (value: number) => formatNumber(value, { decimals: decimalsWithin(bounds) })
    return { low: text(Math.min(of.low, of.high)), high: text(Math.max(of.low, of.high)) }
  }
  const volume = volumeCm3 === undefined ? undefined : cm3Digits(volumeCm3)
  return {
    ...(seed && { seed: t('seed.summary', { slice: (indices.get(seed.image) ?? 0) + 1 }) }),
    ...(range && { range: t('range.summary', { ...ends(range), unit: t(isInHu(flow) ? 'unitHu' : 'unitSignal') }) }),
    ...(hasBox(wizard) && { box: t('box.summaryDone') }),
    ...(grownSlices > 0 && { grow: t('grow.summary', { count: grownSlices }) }),
    ...(wizard.isChecked && { correct: t('correct.volumePending') }),
    ...(volume && { correct: t('correct.summary', { volume, count: slices }) }),
  }
}

/**
 * Stops growing and picking when the user chooses another lesion or closes the panel. Nothing goes on when he comes to the lesion either,
 * though undo may have brought it back as it was while it grew.
 */
function useLeaving(flow: Flow): void {
  const leave = useEffectEvent(() => {
    abandonGrow(flow)
    const { busy, note } = wizardOf(flow)
    if (busy || note) tell(flow, { type: 'stopped' })
  })
  useEffect(() => {
    leave()
    return () => leave()
  }, [])
}

/** The cell has one brush. This method gives each lesion the one back that the user had there. */
function useOwnBrush(flow: Flow): void {
  const { cell, lesionId } = flow
  const take = useEffectEvent(() => changeHand(cell, wizardOf(flow).brush ?? {}))
  const keep = useEffectEvent(() => cell.lesions.setState((list) => {
    const { brush, brushMm } = list.hand
    return changeLesion(list, lesionId, (lesion) => ({ ...lesion, wizard: lesion.wizard && { ...lesion.wizard, brush: { brush, brushMm } } }))
  }))
  useEffect(() => {
    take()
    return () => keep()
  }, [])
}

function useCompletedReport(flow: Flow, figures: Figures | undefined): void {
  const report = useEffectEvent((slices: number) => reportStep(flow, { step: 'completed', slices }))
  useEffect(() => {
    if (figures?.volumeCm3 !== undefined) report(figures.slices)
  }, [figures])
}
