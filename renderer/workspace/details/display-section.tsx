/*
 * Offers the switches for what is drawn over the images, together with the calibration of their
 * scale. The switches read and write overlay preferences that all cells share, while the warning
 * and the calibration depend on the image now shown in the given cell. As long as that image has
 * no window, the controls stay visible but are disabled.
 */
import { Layers2, MousePointer2, Ruler, UserRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import { CalibrationControl, resetCalibration } from '../../tools/index.ts'
import { idsOf, setOverlayPreference, stackFramesOf, useOverlayPreferences, type Cell, type Live, type LiveImage } from '../../viewer/index.ts'
import { Choice } from './choice.tsx'
import styles from './details-panel.module.css'
import { PresentationChoice } from './presentation-choice.tsx'
import { Section } from './section.tsx'
import { isSpacingOpen, lacksScale } from './series-spacing.ts'

type DisplaySectionProps = {
  readonly cell: Cell | null
  readonly series: IndexSeries | undefined
  readonly image: Live<LiveImage>
  readonly hasWindow: boolean
}

/**
 * Describes the cell's series for the calibration control. The list of images is read when holds
 * is called and not when the object is made, so the answer fits the series as it is listed at that
 * moment.
 */
const toCalibrate = ({ seriesUID, listed }: Cell) => ({
  seriesUID,
  holds: (imageId: string) => idsOf(stackFramesOf(listed.getState().series.instances)).includes(imageId),
})

/** Switches what lies on top of the images. The choices count for every cell. */
export function DisplaySection({ cell, series, image, hasWindow }: DisplaySectionProps) {
  const { t } = useTranslation('viewer')
  const preferences = useOverlayPreferences()
  // The selectors here and below reduce the image state to a yes or no. Moving through a stack
  // therefore renders this section again only when one of the answers changes.
  const isCalibrated = useStore(image, ({ sliceInfo }) => sliceInfo.isCalibrated === true)
  // The warning needs all four conditions: the scale is switched on, the image is not calibrated,
  // a series is known and that series lacks a scale for this image. Calibrating the image or
  // switching the scale off is enough to remove it.
  const hasNoScale = useStore(image, (shown) => preferences.scaleOverlayEnabled && !isCalibrated && series !== undefined && lacksScale(series, shown))
  // Without a series this is true, so the calibration control keeps its place in an empty panel,
  // where it gets null if there is no cell either.
  const isOpen = useStore(image, (shown) => !series || isSpacingOpen(series, shown))
  return (
    <Section title={t('details.display')}>
      <Choice
        icon={UserRound}
        label={t('details.patientOnViewport')}
        hint={t('details.patientOnViewportHint')}
        checked={preferences.patientOnViewportEnabled}
        disabled={!hasWindow}
        onChange={(isOn) => setOverlayPreference('patientOnViewportEnabled', isOn)}
      />
      <Choice
        icon={Layers2}
        label={t('details.fileOverlays')}
        hint={t('details.fileOverlaysHint')}
        checked={preferences.fileOverlaysEnabled}
        disabled={!hasWindow}
        onChange={(isOn) => setOverlayPreference('fileOverlaysEnabled', isOn)}
      />
      {cell && <PresentationChoice cell={cell} disabled={!hasWindow} />}
      <Choice
        icon={MousePointer2}
        label={t('details.cursorValue')}
        hint={t('details.cursorValueHint')}
        checked={preferences.cursorValueEnabled}
        disabled={!hasWindow}
        onChange={(isOn) => setOverlayPreference('cursorValueEnabled', isOn)}
      />
      <Choice
        icon={Ruler}
        label={t('details.scaleOverlay')}
        hint={t('details.scaleOverlayHint')}
        checked={preferences.scaleOverlayEnabled}
        disabled={!hasWindow}
        onChange={(isOn) => setOverlayPreference('scaleOverlayEnabled', isOn)}
      />
      {hasNoScale && <p className={styles.warning}>{t('details.scaleOverlayNoSpacing')}</p>}
      {isOpen && (
        <CalibrationControl
          series={cell && toCalibrate(cell)}
          isCalibrated={isCalibrated}
          disabled={!hasWindow}
          onReset={() => resetCalibration(image.getState().imageId ?? '')}
        />
      )}
    </Section>
  )
}
