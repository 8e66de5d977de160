import { Minus, Plus } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { OnProgress } from '../../../../workers/lesions/run/jobs.ts'
import { undoDrawing, useHistory } from '../../../tools/index.ts'
import { Button, IconButton, Notice, tooltip } from '../../../ui/index.ts'
import { keepLargestPart, type KeepLargest } from '../../body/lesion-parts.ts'
import { Halves } from '../../cards/halves.tsx'
import { OutlineOpacitySlider } from '../../cards/outline-opacity-slider.tsx'
import { BRUSH_SIZE_MAX_MM, BRUSH_SIZE_MIN_MM, BRUSH_SIZE_STEP_MM, type CorrectionNote } from '../../../lesions/index.ts'
import { changeHand, takePen } from '../../draw/pen.ts'
import { stackIn } from '../../measured/measured-cell.ts'
import { smoothLesion } from '../../measured/smooth-lesion.ts'
import { useLesions, usePen } from '../../measured/use-measured-cell.ts'
import { lesionOf, reportStep, tell, wizardIn, type Flow } from '../run/flow.ts'
import { SelectionModeIcon } from './selection-mode-icon.tsx'
import styles from './step-cards.module.css'
import { WorkButton } from './work-button.tsx'

type CorrectionCardProps = { readonly flow: Flow; readonly isReady: boolean; readonly onOpenSlice: () => void }

const KEPT = { removed: 'keepLargestDone', onePart: 'keepLargestNone', changed: 'keepLargestChanged' } as const satisfies Partial<Record<KeepLargest, CorrectionNote>>

export function CorrectionCard({ flow, isReady, onOpenSlice }: CorrectionCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { cell, lesionId } = flow
  const pen = usePen()
  const hand = useLesions((lesions) => lesions.hand)
  const hasOutlines = useLesions((state) => (lesionOf(state, flow)?.drawing.regions.size ?? 0) > 0)
  const note = useLesions((state) => wizardIn(state, flow).note)
  const { canUndo } = useHistory()

  const chips = [
    { brush: 'add', name: t('auto.correct.brushAdd'), text: t('auto.correct.add'), tool: 'brush_add' },
    { brush: 'take', name: t('auto.correct.brushErase'), text: t('auto.correct.erase'), tool: 'brush_erase' },
  ] as const
  const smooth = async (onProgress: OnProgress) => {
    const outcome = await smoothLesion(cell, lesionId, onProgress)
    tell(flow, { type: 'corrected', note: outcome })
    if (outcome === 'smoothDone') reportStep(flow, { step: 'correction_used', tool: 'smooth' })
  }
  const keepLargest = async (onProgress: OnProgress) => {
    const outcome = await keepLargestPart(cell, lesionId, stackIn(cell), { onProgress })
    if (outcome === 'tooLarge') tell(flow, { type: 'failed', error: 'tooMuchMemory' })
    else if (outcome !== 'empty') tell(flow, { type: 'corrected', note: KEPT[outcome] })
    if (outcome === 'removed') reportStep(flow, { step: 'correction_used', tool: 'keep_largest' })
  }
  return (
    <>
      <Halves label={t('auto.correct.brush')}>
        {chips.map(({ brush, name, text, tool }) => (
          <Button
            key={brush} icon={<SelectionModeIcon mode={brush} />} aria-label={name} disabled={!isReady} {...tooltip(name)}
            aria-pressed={pen === 'outline' && hand.mode === 'brush' && hand.brush === brush}
            onClick={() => {
              takePen(cell, { draws: 'outline', mode: 'brush', brush })
              tell(flow, { type: 'brushTaken' })
              reportStep(flow, { step: 'correction_used', tool })
            }}
          >
            {text}
          </Button>
        ))}
      </Halves>
      <div className={styles.brush}>
        <IconButton
          label={t('slice.brush.sizeDown')} icon={<Minus />} disabled={!isReady || hand.brushMm <= BRUSH_SIZE_MIN_MM}
          onClick={() => changeHand(cell, { brushMm: hand.brushMm - BRUSH_SIZE_STEP_MM })}
        />
        <output>{t('slice.brush.sizeValue', { mm: hand.brushMm })}</output>
        <IconButton
          label={t('slice.brush.sizeUp')} icon={<Plus />} disabled={!isReady || hand.brushMm >= BRUSH_SIZE_MAX_MM}
          onClick={() => changeHand(cell, { brushMm: hand.brushMm + BRUSH_SIZE_STEP_MM })}
        />
        <Button variant="quiet" disabled={!canUndo} onClick={() => void undoDrawing()}>{t('slice.undo')}</Button>
        <OutlineOpacitySlider isCompact />
      </div>
      <Halves>
        <WorkButton label={t('slice.smooth')} disabled={!isReady || !hasOutlines} run={smooth} />
        <WorkButton label={t('slice.keepLargest')} disabled={!isReady || !hasOutlines} run={keepLargest} />
      </Halves>
      {note && <Notice tone="warning">{t(`slice.${note}`)}</Notice>}
      <Button variant="quiet" onClick={onOpenSlice}>{t('auto.correct.openSlice')}</Button>
    </>
  )
}
