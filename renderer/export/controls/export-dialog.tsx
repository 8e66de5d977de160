import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_EXPORT_SETTINGS, type ExportSettings } from '#shared/windows/export-settings.ts'
import { Button, Dialog, Notice } from '../../ui/index.ts'
import type { LayoutPreset } from '../../viewer/index.ts'
import { changeSettings, type ChoicesProps } from './change-settings.ts'
import styles from './export-dialog.module.css'
import { SelectField } from './field.tsx'
import { ImageChoices } from './image-choices.tsx'
import { VideoChoices } from './video-choices.tsx'

/** Exports of more slices than this take minutes, which the dialog says. */
const LARGE_SERIES_THRESHOLD = 400

type ExportDialogProps = {
  readonly seriesLabel: string
  readonly sliceCount: number
  /** How many images per second a film has unless the user wants another rate. */
  readonly fps: number
  readonly layoutPreset: LayoutPreset
  readonly layoutSnapshotAvailable: boolean
  readonly onClose: () => void
  readonly onExport: (settings: ExportSettings) => void
}

const KINDS = { current: 'kindCurrent', layoutSnapshot: 'kindLayoutSnapshot', seriesZip: 'kindZip', seriesVideo: 'kindVideo' } as const
const { layoutSnapshot: _, ...KINDS_WITHOUT_LAYOUT } = KINDS

const INCLUDED = [
  ['anonymize', 'anonymize'],
  ['includeMeasurements', 'includeMeasurements'],
  ['includeLabels', 'includeLabels'],
  ['includeViewerOverlays', 'includeOverlays'],
  ['includeScaleOverlay', 'includeScaleOverlay'],
] as const

/**
 * Asks what to export, and how. The choices are not kept for the next time, so that nobody exports a patient's name only
 * because he wanted it once.
 */
export function ExportDialog({ seriesLabel, sliceCount, fps, layoutPreset, layoutSnapshotAvailable, onClose, onExport }: ExportDialogProps) {
  const { t } = useTranslation()
  const [settings, setSettings] = useState(DEFAULT_EXPORT_SETTINGS)
  const { kind, anonymize } = settings
  const set: ChoicesProps['set'] = (field) => (value) => setSettings((before) => changeSettings(before, field, value))
  const isVideo = kind === 'seriesVideo'
  const isSeries = isVideo || kind === 'seriesZip'
  const layout = layoutPreset.replace('x', '×')

  return (
    <Dialog
      title={t('exportModal.title')}
      closeLabel={t('exportModal.close')}
      width="medium"
      className={styles.dialog}
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={() => onExport(settings)}>
          {t('exportModal.submit')}
        </Button>
      }
    >
      <div className={styles.form}>
        <p className={styles.series}>
          <span title={seriesLabel}>{seriesLabel}</span>
          {t('exportModal.sliceCount', { count: sliceCount })}
        </p>
        {layoutPreset !== '1x1' && (
          <Notice tone="warning">
            {t(kind === 'layoutSnapshot' ? 'exportModal.warnLayoutSnapshot' : 'exportModal.warnLayoutOnScreen', { layout })}
          </Notice>
        )}
        <SelectField
          label={t('exportModal.exportType')} choices={layoutSnapshotAvailable ? KINDS : KINDS_WITHOUT_LAYOUT}
          textOf={(choice) => t(`exportModal.${KINDS[choice]}`, { layout })} value={kind} onChange={set('kind')}
        />
        {isVideo ? <VideoChoices settings={settings} set={set} usualFps={fps} /> : <ImageChoices settings={settings} set={set} />}
        <div className={styles.choices}>
          {INCLUDED.map(([field, text]) => (
            <Checkbox
              key={field}
              label={t(`exportModal.${text}`)}
              checked={settings[field]}
              disabled={field === 'includeLabels' && anonymize}
              onChange={set(field)}
            />
          ))}
        </div>
        {anonymize && <Notice tone="warning">{t('exportModal.phiWarning')}</Notice>}
        {isSeries && sliceCount > LARGE_SERIES_THRESHOLD && <Notice>{t('exportModal.largeSeries', { count: sliceCount })}</Notice>}
      </div>
    </Dialog>
  )
}

type CheckboxProps = {
  readonly label: string
  readonly checked: boolean
  readonly disabled: boolean
  readonly onChange: (checked: boolean) => void
}

function Checkbox({ label, checked, disabled, onChange }: CheckboxProps) {
  return (
    <label className={styles.checkbox}>
      <input type="checkbox" checked={checked} disabled={disabled} onChange={(event) => onChange(event.target.checked)} />
      {label}
    </label>
  )
}
