/*
 * Builds the panel for measuring a lesion by outlines on its slices: the tools, the filling
 * between outlines, the total volume, saving and deleting. The parts read the active lesion, its
 * cell and the volume through hooks. Changes go to the lesions through setState or editLesion,
 * while the state kept here only says what is unfolded or being asked. Usage is reported when the
 * outlines are deleted and when a new result arrives.
 */
import { ChevronDown, Layers, Trash2 } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { reportUsage } from '../../analytics/index.ts'
import { Button, Dialog, formatNumber, Notice, tooltip } from '../../ui/index.ts'
import { FlowFoot } from '../cards/flow-foot.tsx'
import { Lesion3dButton, LEAST_OUTLINES_3D } from '../cards/lesion-3d.tsx'
import { withInterpolation } from '../../lesions/index.ts'
import { useActiveLesion, useCellElement, useMeasuredCell, useSpacing, useStack } from '../measured/use-measured-cell.ts'
import { SaveControls } from '../cards/save-controls.tsx'
import { TotalVolumeCard } from '../cards/total-volume-card.tsx'
import { useSliceVolume } from '../measured/use-slice-volume.ts'
import { HowTo } from '../how-to/how-to.tsx'
import { layPenDown } from '../draw/pen.ts'
import { editLesion } from '../measured/edit-lesion.ts'
import { isInPixels, type SliceVolume } from '../measured/lesion-figures.ts'
import styles from './slice.module.css'
import { SliceToolsSection } from './tools-section.tsx'
import { useCompact } from './use-compact.ts'

type SliceFlowProps = {
  /** True if the lesion has just grown and the user comes from there to correct it. */
  readonly hasJustGrown: boolean
  /**
   * Called by the close button of the banner. No state here remembers the closing, so the banner
   * stays until hasJustGrown is passed as false.
   */
  readonly onDismissGrown: () => void
}

/** The method in which the user outlines the lesion on some slices. The ones in between can be filled in. */
export function SliceFlow({ hasJustGrown, onDismissGrown }: SliceFlowProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  // Undefined and a failed analysis both leave the tools disabled, as only ok === true makes them
  // ready.
  const spacing = useSpacing()
  // The ref sits on the whole flow, so the banner, the notices and the cards count towards the
  // height too. A banner that appears can therefore make the tools compact.
  const [ref, isCompact] = useCompact<HTMLDivElement>()
  const { drawing, wizard } = useActiveLesion()
  const stack = useStack()
  const result = useSliceVolume()
  const inPixels = isInPixels(drawing, stack)
  // The banner needs all three: the user comes from growing, the drawing still carries grownBy,
  // and the wizard knows the number of slices. Without a wizard the count is 0 and no banner is
  // shown.
  const grownSlices = hasJustGrown && drawing.grownBy ? (wizard?.grownSlices ?? 0) : 0
  // Without a result there are 0 outlines, which keeps the 3D button from showing. A drawing in
  // pixels keeps it off however many outlines it has.
  const canPreview = !inPixels && (result?.outlinedCount ?? 0) >= LEAST_OUTLINES_3D
  useCompletedReport(result)
  return (
    <div ref={ref} className={styles.flow} data-compact={isCompact || undefined}>
      {grownSlices > 0 && (
        <Notice tone="success" onClose={onDismissGrown} closeLabel={t('autoDoneDismiss')}>
          {t('autoDoneBanner', { count: grownSlices, volume: result ? formatNumber(result.volumeCm3, { decimals: 2 }) : '…' })}
        </Notice>
      )}
      <SliceToolsSection isReady={spacing?.ok === true} isCompact={isCompact} />
      {inPixels && <Notice tone="error">{t('noPixelSpacing')}</Notice>}
      <Interpolation />
      <TotalVolumeCard result={result} method="slice" />
      <SaveControls method="slice">
        <DeleteButton />
        <Lesion3dButton method="slice" canShow={canPreview} />
      </SaveControls>
      <FlowFoot note={t('footerNote')} />
    </div>
  )
}

/** Switches whether slices between outlines count. This changes the volumes of all lesions that are being measured in the cell. */
function Interpolation() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice.interpolate' })
  const { lesions } = useMeasuredCell()
  const element = useCellElement()
  // The switch shows the value of the active lesion and hands its opposite to the update of the
  // whole list.
  const { interpolates } = useActiveLesion()
  // Unfolds the explanation only. The switch beside it works whether this is open or not.
  const [isOpen, setOpen] = useState(false)
  return (
    <section className={styles.interpolation}>
      <div>
        <Button variant="quiet" icon={<Layers />} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
          <span>{t('title')}</span>
          <ChevronDown aria-hidden className={isOpen ? styles.turned : ''} />
        </Button>
        <input
          type="checkbox" role="switch" aria-label={t('title')} checked={interpolates}
          onChange={() => lesions.setState((list) => withInterpolation(list, !interpolates))}
        />
      </div>
      {isOpen && (
        <div className={styles.explained}>
          <p>{t('help')}</p>
          {interpolates && <small>{t('ghostHint')}</small>}
          <HowTo step="slice-fill" button="sign" cellElement={element} />
        </div>
      )}
    </section>
  )
}

/**
 * Empties the outlines of the active lesion once the user has confirmed. The lesion itself stays
 * in the list, and without outlines the button is disabled.
 */
function DeleteButton() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.slice' })
  const cell = useMeasuredCell()
  const { id, drawing, saved } = useActiveLesion()
  const [isAsking, setAsking] = useState(false)
  const close = () => setAsking(false)
  const deleteAll = () => {
    layPenDown(cell)
    // Lines, marks and follows are carried over, while the outlines are replaced by a new map
    // instead of clearing the one that the state holds. grownBy is not passed on.
    editLesion(cell, id, ({ lines, marks, follows }) => ({ lines, marks, follows, regions: new Map() }))
    reportUsage({ type: 'volumeMeasured', step: 'reset', method: 'slice' })
    close()
  }
  return (
    <>
      <Button
        variant="danger" icon={<Trash2 />} aria-label={t('deleteAll')} disabled={drawing.regions.size === 0} onClick={() => setAsking(true)}
        {...tooltip(t('deleteAll'))}
      >
        {t('deleteAllShort')}
      </Button>
      {isAsking && <DeleteDialog isSaved={saved !== null} onCancel={close} onDelete={deleteAll} />}
    </>
  )
}

type DeleteDialogProps = { readonly isSaved: boolean; readonly onCancel: () => void; readonly onDelete: () => void }

/**
 * Asks before the outlines go. The portal puts the dialog under the body, outside the panel's own
 * layout and scrolling. Escape is switched off as a way out, and closing counts as cancelling. For
 * a saved lesion a sentence is added about what stays saved.
 */
function DeleteDialog({ isSaved, onCancel, onDelete }: DeleteDialogProps) {
  // Has no key prefix, unlike the button, because the text for cancelling lies outside the slice
  // texts.
  const { t } = useTranslation('viewer')
  return createPortal(
    <Dialog
      title={t('volumeMeasure.slice.deleteAllTitle')}
      onClose={onCancel}
      closesOnEscape={false}
      actions={
        <>
          <Button onClick={onCancel}>{t('viewport.cancel')}</Button>
          <Button variant="danger" onClick={onDelete}>{t('volumeMeasure.slice.deleteAll')}</Button>
        </>
      }
    >
      {t('volumeMeasure.slice.deleteAllConfirm')}{isSaved && ` ${t('volumeMeasure.slice.deleteAllStaysSaved')}`}
    </Dialog>,
    document.body,
  )
}

/**
 * Reports each new result as a completed measurement, including one that is already there when the
 * panel appears.
 */
function useCompletedReport(result: SliceVolume | undefined): void {
  const report = useEffectEvent((slices: number) => reportUsage({ type: 'volumeMeasured', step: 'completed', method: 'slice', slices }))
  // Compares results by identity: a new object with the same figures would be reported again, so
  // this relies on useSliceVolume keeping its object while nothing changes. The event function
  // must stay out of the dependencies.
  useEffect(() => {
    if (result) report(result.outlinedCount)
  }, [result])
}
