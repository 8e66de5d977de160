import { Bookmark } from 'lucide-react'
import { useEffect, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { FeatureRatingCard, useFeatureRatingPrompt } from '../../dialogs/index.ts'
import { tooltip } from '../../ui/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { activeLesion, changeLesion, chooseLesionMethod } from '../../lesions/index.ts'
import { spacingIn } from '../measured/measured-cell.ts'
import { checkVolumeMeasureEligibility } from '../measured/spacing-analysis.ts'
import {
  MeasuredCellContext, useCellElement, useLesions, useMeasuredCell, useMeasuredSeries, useStack,
} from '../measured/use-measured-cell.ts'
import { middleIndex } from '../results/saved-images.ts'
import { isLeaveDirty, requestLeave } from '../saving/leaving.ts'
import { followSaved, openSaved } from '../saving/open-saved.ts'
import { giveOwnColors } from '../saving/own-colors.ts'
import { noteMeasuringBegun } from '../saving/save-lesions.ts'
import { isEmpty } from '../saving/unsaved.ts'
import { useStudyResults } from '../saving/use-results.ts'
import { wayToOpen, savedRowState } from '../saving/saved-rows.ts'
import { SavedLesionsPanel } from '../saved/saved-panel.tsx'
import { SavedPreview } from '../saved/saved-preview.tsx'
import { isShown, NONE_SHOWN } from '../saved/shown-saved.ts'
import { FloatingPanel } from './floating-panel.tsx'
import { LesionsOnImage } from './lesions-on-image.tsx'
import { PanelBody } from './panel-body.tsx'
import { PanelBoundary } from './panel-boundary.tsx'
import styles from './panel.module.css'
import type { Offset } from './panel-place.ts'
import { PlaneGuard } from './plane-guard.tsx'

/** The lesion volumes of one cell: the button in its corner, and what it opens. */
export function VolumeMeasureCellControl({ cell }: { readonly cell: Cell }) {
  return <MeasuredCellContext value={cell}><Control /></MeasuredCellContext>
}

/** In words for the user, where lesions cannot be measured on the series. */
function useWhyBlocked(): string | undefined {
  const { t } = useTranslation('viewer')
  const eligibility = checkVolumeMeasureEligibility(useStore(useMeasuredCell().listed, ({ series }) => series))
  return eligibility.ok ? undefined : t(`mpr.errors.${eligibility.code}`)
}

function Control() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { studyInstanceUID, seriesInstanceUID, modality } = useMeasuredSeries()
  const whyBlocked = useWhyBlocked()
  const isRebuilt = useStore(cell.reformat.state, ({ plane }) => plane !== null)
  // The cells go while another window has their images: whoever was at work goes on with it.
  const [isOpen, setOpen] = useState(() => isLeaveDirty([cell]))
  const [offset, setOffset] = useState<Offset>({ x: 0, y: 0 })
  const [isSavedOpen, setSavedOpen] = useSavedPanelOwner(cell.viewportId)
  const [shown, setShown] = useState(NONE_SHOWN)
  const [preview, setPreview] = useState<readonly VolumeResultRecord[] | null>(null)
  const openIds = useLesions(({ lesions }) => lesions.flatMap(({ drawing, saved }) => (saved && !isEmpty(drawing) ? saved.record.id : [])).join(' '))
  const stack = useStack()
  const method = useLesions((list) => activeLesion(list).method)
  const { results } = useStudyResults(studyInstanceUID)
  useEffect(() => {
    followSaved(cell, results)
    giveOwnColors(cell)
  }, [cell, results])
  const rating = useFeatureRatingPrompt({
    feature: 'volume_measure', active: isOpen || preview !== null, ...((modality === 'CT' || modality === 'MR') && { modality }),
  })
  useLentTools(isOpen)

  const showable = useMemo(
    () => results.filter((record) => savedRowState(record, seriesInstanceUID, stack).canShow),
    [results, seriesInstanceUID, stack],
  )
  const onImage = useMemo(
    () => showable.filter(({ id }) => isSavedOpen && isShown(shown, id) && !openIds.split(' ').includes(id)),
    [showable, shown, isSavedOpen, openIds],
  )
  const open = () => {
    setOpen(true)
    noteMeasuringBegun(cell)
    reportUsage({ type: 'featureUsed', feature: 'volume_measure' })
    const spacing = spacingIn(cell)
    reportUsage({ type: 'volumeMeasured', step: 'panel_open', modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
  }
  const close = () => requestLeave({ cells: [cell], scope: 'all' }, () => setOpen(false))
  const back = () => requestLeave({ cells: [cell], scope: 'active' }, () =>
    cell.lesions.setState((list) => changeLesion(list, activeLesion(list).id, (lesion) => chooseLesionMethod(lesion, null))))
  const goTo = (record: VolumeResultRecord) => {
    const index = middleIndex(record, stack.images.map(({ uid }) => uid))
    if (index !== undefined) cell.showSlice(index + 1)
  }
  const edit = (record: VolumeResultRecord) => {
    const begin = () => {
      if (!openSaved(cell, record)) return
      if (!isOpen) open()
      goTo(record)
    }
    if (wayToOpen(record, cell.lesions.getState()).type === 'active') requestLeave({ cells: [cell], scope: 'active' }, begin)
    else begin()
  }

  return (
    <>
      <button
        type="button" className={styles.tool} aria-label={t('title')} aria-expanded={isOpen} data-blocked={whyBlocked !== undefined || undefined}
        onClick={isOpen ? close : open} {...tooltip(t('title'))}
      >
        <MethodPicture id="abc" size={32} />
      </button>
      {results.length > 0 && !whyBlocked && (
        <button
          type="button" className={styles.saved} aria-expanded={isSavedOpen} onClick={() => setSavedOpen(!isSavedOpen)}
          {...tooltip(t('savedPanel.openTitle'))}
        >
          <Bookmark aria-hidden />
          {t('savedPanel.openShort', { count: results.length })}
        </button>
      )}
      {element && createPortal(
        <>
          {isSavedOpen && !whyBlocked && (
            <SavedLesionsPanel
              shown={shown} onShownChange={setShown} onGoTo={goTo} onEdit={edit}
              onShow3d={() => setPreview(showable)} onClose={() => setSavedOpen(false)}
            />
          )}
          {isOpen && (
            <FloatingPanel cell={element} method={method} offset={offset} onMove={setOffset} onBack={back} onClose={close}>
              {isRebuilt ? <PlaneGuard /> : (
                <PanelBoundary>
                  <PanelBody whyBlocked={whyBlocked} onOpenSaved={() => setSavedOpen(true)} />
                </PanelBoundary>
              )}
            </FloatingPanel>
          )}
        </>,
        element,
      )}
      <LesionsOnImage isOpen={isOpen && !isRebuilt} saved={onImage} />
      {preview && <SavedPreview records={preview} onClose={() => setPreview(null)} />}
      {rating.open && createPortal(<FeatureRatingCard feature="volume_measure" source={rating.source} onAction={rating.onAction} />, document.body)}
    </>
  )
}

/** The left button belongs to the panel for as long as it is open. */
function useLentTools(isOpen: boolean): void {
  const { lend } = useMeasuredCell().tools
  useEffect(() => {
    if (!isOpen) return undefined
    lend(true)
    return () => lend(false)
  }, [isOpen, lend])
}

const SAVED_PANEL_OWNER_EVENT = 'orvelle:volume-saved-panel-owner'

/** All cells have the same list, so one of them shows it. */
function useSavedPanelOwner(viewportId: string): readonly [isOpen: boolean, setOpen: (isOpen: boolean) => void] {
  const [isOpen, setOpen] = useState(false)
  useEffect(() => {
    const hear = (event: Event) => (event as CustomEvent<string>).detail !== viewportId && setOpen(false)
    window.addEventListener(SAVED_PANEL_OWNER_EVENT, hear)
    return () => window.removeEventListener(SAVED_PANEL_OWNER_EVENT, hear)
  }, [viewportId])
  return [isOpen, (next) => {
    setOpen(next)
    if (next) window.dispatchEvent(new CustomEvent(SAVED_PANEL_OWNER_EVENT, { detail: viewportId }))
  }]
}
