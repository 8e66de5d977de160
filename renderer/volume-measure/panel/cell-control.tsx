import { Bookmark } from 'lucide-react'
import { useState } from 'react'
import { createPortal } from 'react-dom'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { isMr } from '#shared/images/modality.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { FeatureRatingCard, useFeatureRatingPrompt } from '../../dialogs/index.ts'
import { activeLesion } from '../../lesions/index.ts'
import { tooltip } from '../../ui/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { MethodPicture } from '../cards/method-picture.tsx'
import { checkVolumeMeasureEligibility } from '../measured/spacing-analysis.ts'
import { MeasuredCellContext, useCellElement, useLesions, useMeasuredCell, useMeasuredSeries } from '../measured/use-measured-cell.ts'
import { SavedLesionsPanel } from '../saved/saved-panel.tsx'
import { SavedPreview } from '../saved/saved-preview.tsx'
import { FloatingPanel } from './floating-panel.tsx'
import { LesionsOnImage } from './lesions-on-image.tsx'
import { PanelBody } from './panel-body.tsx'
import { PanelBoundary } from './panel-boundary.tsx'
import styles from './panel.module.css'
import type { Offset } from './panel-place.ts'
import { PlaneGuard } from './plane-guard.tsx'
import { useMeasuringPanel } from './use-measuring-panel.ts'
import { useSavedLesions } from '../saved/use-saved-lesions.ts'

/** Measures lesions in one cell: the buttons in its corner, and the panels that they open. */
export function VolumeMeasureCellControl({ cell }: { readonly cell: Cell }) {
  return <MeasuredCellContext value={cell}><Control /></MeasuredCellContext>
}

/** The reason why lesions cannot be measured on the series, in words for the user. Undefined if they can. */
function useWhyBlocked(): string | undefined {
  const { t } = useTranslation('viewer')
  const eligibility = checkVolumeMeasureEligibility(useStore(useMeasuredCell().listed, ({ series }) => series))
  return eligibility.ok ? undefined : t(`mpr.errors.${eligibility.code}`)
}

function Control() {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const cell = useMeasuredCell()
  const element = useCellElement()
  const { modality } = useMeasuredSeries()
  const whyBlocked = useWhyBlocked()
  const isRebuilt = useStore(cell.reformat.state, ({ plane }) => plane !== null)
  const method = useLesions((list) => activeLesion(list).method)
  const panel = useMeasuringPanel()
  const [offset, setOffset] = useState<Offset>({ x: 0, y: 0 })
  const saved = useSavedLesions(panel)
  const [preview, setPreview] = useState<readonly VolumeResultRecord[] | null>(null)
  const rating = useFeatureRatingPrompt({
    feature: 'volume_measure', active: panel.isOpen || preview !== null, modality: isMr(modality) ? 'MR' : 'CT',
  })

  return (
    <>
      <button
        type="button" className={styles.tool} aria-label={t('title')} aria-expanded={panel.isOpen} data-blocked={whyBlocked !== undefined || undefined}
        onClick={panel.isOpen ? panel.close : panel.open} {...tooltip(t('title'))}
      >
        <MethodPicture id="abc" />
      </button>
      {saved.count > 0 && !whyBlocked && (
        <button
          type="button" className={styles.saved} aria-expanded={saved.isListOpen} onClick={() => saved.setListOpen(!saved.isListOpen)}
          {...tooltip(t('savedPanel.openTitle'))}
        >
          <Bookmark aria-hidden />
          {t('savedPanel.openShort', { count: saved.count })}
        </button>
      )}
      {element && createPortal(
        <>
          {saved.isListOpen && !whyBlocked && (
            <SavedLesionsPanel
              isVisible={saved.isVisible} onToggle={saved.toggle} onShowAll={saved.showAll} onEdit={saved.edit}
              onShow3d={() => setPreview(saved.showable)} onClose={() => saved.setListOpen(false)}
            />
          )}
          {panel.isOpen && (
            <FloatingPanel cell={element} method={method} offset={offset} onMove={setOffset} onBack={panel.back} onClose={panel.close}>
              {isRebuilt ? <PlaneGuard /> : (
                <PanelBoundary>
                  <PanelBody whyBlocked={whyBlocked} onOpenSaved={() => saved.setListOpen(true)} />
                </PanelBoundary>
              )}
            </FloatingPanel>
          )}
        </>,
        element,
      )}
      <LesionsOnImage isOpen={panel.isOpen && !isRebuilt} saved={saved.onImage} />
      {preview && <SavedPreview records={preview} onClose={() => setPreview(null)} />}
      {rating.open && createPortal(<FeatureRatingCard feature="volume_measure" source={rating.source} onAction={rating.onAction} />, document.body)}
    </>
  )
}
