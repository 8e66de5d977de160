import { useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { DEFAULT_EXPORT_SETTINGS, type ExportSettings } from '#shared/windows/export-settings.ts'
import { Button, Dialog, Notice, Select, Slider } from '../../ui/index.ts'
import type { LayoutPreset } from '../../viewer/index.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import { VIDEO_FORMATS } from '../formats/video-formats.ts'
import { changeSettings } from './change-settings.ts'
import styles from './export-dialog.module.css'
import { ExportKeys } from './export-keys.tsx'

/** From here on an export takes minutes. */
const LARGE_SERIES_THRESHOLD = 400

type ExportDialogProps = {
  readonly seriesLabel: string
  readonly sliceCount: number
  readonly layoutPreset: LayoutPreset
  readonly layoutSnapshotAvailable: boolean
  readonly onClose: () => void
  readonly onExport: (settings: ExportSettings) => void
}

const RESOLUTIONS = { viewport: 'resViewport', native: 'resNative', scale50: 'res50', scale100: 'res100', scale200: 'res200' } as const
const VIDEO_RESOLUTIONS = { '1080p': 'video1080', '4k': 'video4k' } as const
const INCLUDED = {
  anonymize: 'anonymize',
  includeMeasurements: 'includeMeasurements',
  includeLabels: 'includeLabels',
  includeViewerOverlays: 'includeOverlays',
  includeScaleOverlay: 'includeScaleOverlay',
} as const

const keysOf = <Key extends string>(record: Readonly<Record<Key, unknown>>) => Object.keys(record) as Key[]

/** What to export, and how. Each time it begins anew, so that nobody exports a name because he once wanted one. */
export function ExportDialog({ seriesLabel, sliceCount, layoutPreset, layoutSnapshotAvailable, onClose, onExport }: ExportDialogProps) {
  const { t } = useTranslation()
  const [settings, setSettings] = useState(DEFAULT_EXPORT_SETTINGS)
  const { kind, imageFormat, videoFormat, videoResolution = '1080p', jpegQuality, resolution, fps, anonymize } = settings
  const set = <Field extends keyof ExportSettings>(field: Field) => (value: ExportSettings[Field]) =>
    setSettings((before) => changeSettings(before, field, value))
  const { quality } = IMAGE_FORMATS[imageFormat]
  const isVideo = kind === 'seriesVideo'
  const isSeries = isVideo || kind === 'seriesZip'
  const layout = layoutPreset.replace('x', '×')

  return (
    <Dialog
      title={t('exportModal.title')}
      closeLabel={t('exportModal.close')}
      width="medium"
      onClose={onClose}
      actions={
        <Button variant="primary" onClick={() => onExport(settings)}>
          {t('exportModal.submit')}
        </Button>
      }
    >
      <ExportKeys />
      <div className={styles.form}>
        <p className={styles.series}>
          <span title={seriesLabel}>{seriesLabel}</span>
          {t('exportModal.sliceCount', { count: sliceCount })}
        </p>
        {layoutPreset !== '1x1' && (
          <Notice>
            {kind === 'layoutSnapshot' ? t('exportModal.warnLayoutSnapshot', { layout }) : t('exportModal.warnLayoutOnScreen', { layout })}
            {isSeries && ` ${t('exportModal.warnSeriesSwitches1x1')}`}
          </Notice>
        )}
        <Field label={t('exportModal.exportType')}>
          <Select
            label={t('exportModal.exportType')}
            value={kind}
            onChange={set('kind')}
            options={[
              { value: 'current', text: t('exportModal.kindCurrent') },
              ...(layoutSnapshotAvailable ? [{ value: 'layoutSnapshot' as const, text: t('exportModal.kindLayoutSnapshot', { layout }) }] : []),
              { value: 'seriesZip', text: t('exportModal.kindZip') },
              { value: 'seriesVideo', text: t('exportModal.kindVideo') },
            ]}
          />
        </Field>
        <div className={styles.pair}>
          {isVideo ? (
            <Field label={t('exportModal.videoFormat')}>
              <Select
                label={t('exportModal.videoFormat')}
                value={videoFormat}
                onChange={set('videoFormat')}
                options={keysOf(VIDEO_FORMATS).map((value) => ({ value, text: t(VIDEO_FORMATS[value].name) }))}
              />
            </Field>
          ) : (
            <Field label={t('exportModal.imageFormat')}>
              <Select
                label={t('exportModal.imageFormat')}
                value={imageFormat}
                onChange={set('imageFormat')}
                options={keysOf(IMAGE_FORMATS).map((value) => ({ value, text: t(IMAGE_FORMATS[value].name) }))}
              />
            </Field>
          )}
          <Field label={t('exportModal.resolution')}>
            {isVideo ? (
              <Select
                label={t('exportModal.resolution')}
                value={videoResolution}
                onChange={set('videoResolution')}
                options={keysOf(VIDEO_RESOLUTIONS).map((value) => ({ value, text: t(`exportModal.${VIDEO_RESOLUTIONS[value]}`) }))}
              />
            ) : (
              <Select
                label={t('exportModal.resolution')}
                value={resolution}
                onChange={set('resolution')}
                options={keysOf(RESOLUTIONS).map((value) => ({ value, text: t(`exportModal.${RESOLUTIONS[value]}`) }))}
              />
            )}
          </Field>
        </div>
        {isVideo && <p className={styles.hint}>{t(VIDEO_FORMATS[videoFormat].hint)}</p>}
        {isVideo && (
          <div>
            <Slider
              label={t('exportModal.playbackSpeed', { fps })}
              caption={t('exportModal.playbackSpeed', { fps })}
              min={2}
              max={30}
              value={fps}
              onChange={set('fps')}
            />
            <p className={styles.hint}>{t('exportModal.playbackHint')}</p>
          </div>
        )}
        {!isVideo && quality && (
          <Slider
            label={t(quality, { percent: Math.round(jpegQuality * 100) })}
            caption={t(quality, { percent: Math.round(jpegQuality * 100) })}
            min={0.5}
            max={1}
            step={0.05}
            value={jpegQuality}
            onChange={set('jpegQuality')}
          />
        )}
        <div className={styles.choices}>
          {keysOf(INCLUDED).map((field) => (
            <Checkbox
              key={field}
              label={t(`exportModal.${INCLUDED[field]}`)}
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

/** The control has the same name for itself: a press on the text opens no list. */
function Field({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    <div className={styles.field}>
      <span aria-hidden>{label}</span>
      {children}
    </div>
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
