import { Layers2, MousePointer2, Ruler, UserRound } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { stackView } from '../../imaging/index.ts'
import { CalibrationControl } from '../../tools/index.ts'
import { setOverlayPreference, useOverlayPreferences, type Cell, type Live, type LiveImage } from '../../viewer/index.ts'
import { Choice } from './choice.tsx'
import styles from './details-panel.module.css'
import { PresentationChoice } from './presentation-choice.tsx'
import { Section } from './section.tsx'

type DisplaySectionProps = {
  readonly cell: Cell | null
  readonly image: Live<LiveImage>
  readonly hasWindow: boolean
}

/** Switches what lies on top of the images. The choices count for every cell. */
export function DisplaySection({ cell, image, hasWindow }: DisplaySectionProps) {
  const { t } = useTranslation('viewer')
  const preferences = useOverlayPreferences()
  const hasSpacing = useStore(image, ({ sliceInfo }) => sliceInfo.rows === undefined || sliceInfo.pixelSpacing !== undefined)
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
      {preferences.scaleOverlayEnabled && !hasSpacing && <p className={styles.warning}>{t('details.scaleOverlayNoSpacing')}</p>}
      {/* Any image of the series could be calibrated here. The first one stays the same while the user scrolls. */}
      {!hasSpacing && hasWindow && <CalibrationControl imageId={stackView(cell?.viewportId ?? '')?.imageIds()[0]} />}
    </Section>
  )
}
