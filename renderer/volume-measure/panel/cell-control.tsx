import { Bookmark } from 'lucide-react'
import { memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { FeatureRatingCard, useFeatureRatingPrompt } from '../../dialogs/index.ts'
import { isWholeSeries, useScanSession } from '../../session/index.ts'
import { tooltip } from '../../ui/index.ts'
import type { TopLeftControlCell } from '../../viewer/index.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { cellLesions, type MeasuredSeries } from '../lesions/cell-lesions.ts'
import { activeLesion, changeLesion, chooseLesionMethod } from '../lesions/lesion-list.ts'
import { stackOf } from '../lesions/stack.ts'
import { MeasuredCellContext, spacingIn, useLesions, useMeasuredCell, type MeasuredCell } from '../cards/measured-cell.ts'
import { middlePlace } from '../results/saved-places.ts'
import { isLeaveDirty, requestLeave } from '../saving/leaving.ts'
import { followSaved, openSaved } from '../saving/open-saved.ts'
import { giveOwnColors } from '../saving/own-colors.ts'
import { noteMeasuringBegun } from '../saving/save-lesions.ts'
import { isEmpty } from '../saving/unsaved.ts'
import { useStudyResults } from '../saving/use-results.ts'
import { placeToOpen, savedRowState } from '../saving/saved-rows.ts'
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

type CellControlProps = {
  readonly cell: TopLeftControlCell
  readonly series: MeasuredSeries
  /** In words for the user, where lesions cannot be measured on the series. */
  readonly whyBlocked: string | undefined
}

/** The lesion volumes of one cell: the button in its corner, and what it opens. */
export function VolumeMeasureCellControl({ cell, series, whyBlocked }: CellControlProps) {
  const { viewportId, slices, scrollToSlice, copyImageWithOverlays, isReformattedPlane, isTiltCorrected, activeTool } = cell
  const root = useRef<HTMLDivElement>(null)
  const latest = useRef(cell)
  const [element, setElement] = useState<HTMLElement | null>(null)
  const isWhole = useScanSession((session) => isWholeSeries(session, series.seriesInstanceUID))
  const [restorePlane] = useState(() => () => latest.current.restoreOriginalPlane())
  useLayoutEffect(() => {
    latest.current = cell
  })
  useLayoutEffect(() => setElement(findCellElement(root.current!)), [])
  useLayoutEffect(() => cellLesions(viewportId).setState({ series, stack: stackOf(series.instances, isWhole) }), [viewportId, series, isWhole])
  const measured = useMemo((): MeasuredCell => ({
    viewportId, series, isWhole, element, slices, showSlice: scrollToSlice, copyImage: copyImageWithOverlays,
  }), [viewportId, series, isWhole, element, slices, scrollToSlice, copyImageWithOverlays])
  return (
    <div ref={root}>
      <MeasuredCellContext value={measured}>
        <Control
          activeTool={activeTool} selectTool={cell.selectTool} lendTools={cell.setVolumePanelOpen}
          isRebuilt={isReformattedPlane} isTiltCorrected={isTiltCorrected} restorePlane={restorePlane} whyBlocked={whyBlocked}
        />
      </MeasuredCellContext>
    </div>
  )
}

/** What has the picture of the cell in it. */
const findCellElement = (inside: Element): HTMLElement | null => inside.parentElement?.closest<HTMLElement>(':has(> .ov-stack-viewport)') ?? null

type ControlProps = Pick<TopLeftControlCell, 'activeTool' | 'selectTool' | 'isTiltCorrected'> & {
  readonly lendTools: TopLeftControlCell['setVolumePanelOpen']
  readonly isRebuilt: boolean
  readonly restorePlane: () => void
  readonly whyBlocked: string | undefined
}

/** Another slice changes nothing here. */
const Control = memo(function Control({ activeTool, selectTool, lendTools, isRebuilt, isTiltCorrected, restorePlane, whyBlocked }: ControlProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const measured = useMeasuredCell()
  const { viewportId, series, element, showSlice } = measured
  const { studyInstanceUID, seriesInstanceUID, modality } = series
  // The cells go while another window has their images: whoever was at work goes on with it.
  const [isOpen, setOpen] = useState(() => isLeaveDirty([viewportId]))
  const [offset, setOffset] = useState<Offset>({ x: 0, y: 0 })
  const [isSavedOpen, setSavedOpen] = useSavedPanelOwner(viewportId)
  const [shown, setShown] = useState(NONE_SHOWN)
  const [preview, setPreview] = useState<readonly VolumeResultRecord[] | null>(null)
  const openIds = useLesions((cell) => cell.lesions.flatMap(({ drawing, saved }) => (saved && !isEmpty(drawing) ? saved.record.id : [])).join(' '))
  const stack = useLesions((cell) => cell.stack)
  const method = useLesions((cell) => activeLesion(cell).method)
  const { results } = useStudyResults(studyInstanceUID)
  useEffect(() => {
    followSaved(viewportId, results)
    giveOwnColors(viewportId)
  }, [viewportId, results])
  const rating = useFeatureRatingPrompt({
    feature: 'volume_measure', active: isOpen || preview !== null, ...((modality === 'CT' || modality === 'MR') && { modality }),
  })
  useLentTools(isOpen, lendTools)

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
    noteMeasuringBegun(viewportId)
    reportUsage({ type: 'featureUsed', feature: 'volume_measure' })
    const spacing = spacingIn(measured)
    reportUsage({ type: 'volumeMeasured', step: 'panel_open', modality, ...(spacing?.ok && { spacingGrade: spacing.grade }) })
  }
  const close = () => requestLeave({ viewportIds: [viewportId], scope: 'all' }, () => setOpen(false))
  const back = () => requestLeave({ viewportIds: [viewportId], scope: 'active' }, () =>
    cellLesions(viewportId).setState((cell) => changeLesion(cell, activeLesion(cell).id, (lesion) => chooseLesionMethod(lesion, null))))
  const goTo = (record: VolumeResultRecord) => {
    const place = middlePlace(record, stack.images.map(({ uid }) => uid))
    if (place !== undefined) showSlice(place + 1)
  }
  const edit = (record: VolumeResultRecord) => {
    const begin = () => {
      if (!openSaved(viewportId, record)) return
      if (!isOpen) open()
      goTo(record)
    }
    if (placeToOpen(record, cellLesions(viewportId).getState()).type === 'active') requestLeave({ viewportIds: [viewportId], scope: 'active' }, begin)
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
              {isRebuilt ? <PlaneGuard onRestore={restorePlane} /> : (
                <PanelBoundary>
                  <PanelBody whyBlocked={whyBlocked} onOpenSaved={() => setSavedOpen(true)} />
                </PanelBoundary>
              )}
            </FloatingPanel>
          )}
        </>,
        element,
      )}
      <LesionsOnImage
        isOpen={isOpen && !isRebuilt} isRebuilt={isRebuilt} isTiltCorrected={isTiltCorrected} saved={onImage}
        activeTool={activeTool} selectTool={selectTool}
      />
      {preview && <SavedPreview records={preview} onClose={() => setPreview(null)} />}
      {rating.open && createPortal(<FeatureRatingCard feature="volume_measure" source={rating.source} onAction={rating.onAction} />, document.body)}
    </>
  )
})

/** The left button belongs to the panel for as long as it is open. */
function useLentTools(isOpen: boolean, lend: (isOpen: boolean) => void): void {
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
