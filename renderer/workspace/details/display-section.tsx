import { Layers2, MousePointer2, Ruler, UserRound, type LucideIcon } from 'lucide-react'
import { useId } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { stackView, viewportIdForSlot } from '../../imaging/index.ts'
import { setOverlayPreference, useOverlayPreferences } from '../../session/index.ts'
import { CalibrationControl } from '../../tools/index.ts'
import type { Live, LiveImage } from '../../viewer/index.ts'
import styles from './details-panel.module.css'
import { Section } from './section.tsx'

type DisplaySectionProps = { readonly slot: number; readonly image: Live<LiveImage>; readonly hasWindow: boolean }

/** What lies over the images, in every cell. */
export function DisplaySection({ slot, image, hasWindow }: DisplaySectionProps) {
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
      {/* Any image of the series will do, and the first one stays the first while the user scrolls. */}
      {!hasSpacing && hasWindow && <CalibrationControl imageId={stackView(viewportIdForSlot(slot))?.imageIds()[0]} />}
    </Section>
  )
}

type ChoiceProps = {
  readonly icon: LucideIcon
  readonly label: string
  readonly hint?: string
  readonly checked: boolean
  readonly disabled: boolean
  readonly onChange: (isOn: boolean) => void
}

export function Choice({ icon: Icon, label, hint, checked, disabled, onChange }: ChoiceProps) {
  const hintId = useId()
  return (
    <div className={styles.choice}>
      <label>
        <input
          type="checkbox"
          checked={checked}
          disabled={disabled}
          aria-describedby={hint && hintId}
          onChange={(event) => onChange(event.target.checked)}
        />
        <Icon aria-hidden />
        {label}
      </label>
      {hint && <p id={hintId} className={styles.hint}>{hint}</p>}
    </div>
  )
}
