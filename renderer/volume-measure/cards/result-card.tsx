import { Check, ChevronRight, Copy, FileSpreadsheet, Image } from 'lucide-react'
import { useEffect, useEffectEvent, useId, useState, type Dispatch, type Ref, type SetStateAction } from 'react'
import { useTranslation } from 'react-i18next'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { Button, formatNumber, formatValue, tooltip } from '../../ui/index.ts'
import { csvFileName, resultsCsv } from '../results/result-csv.ts'
import { cm3Digits, formatCm3, formatDiameters, formatShells, localTime, resultText } from '../results/result-text.ts'
import styles from './cards.module.css'

type ResultCardProps = {
  readonly ref: Ref<HTMLElement>
  readonly record: VolumeResultRecord
  /** The volume now, if the lesion has been changed since it was saved. */
  readonly changedCm3: number | undefined
  /** The saved lesions of the cell. They are copied and saved to a table together. */
  readonly allRecords: readonly VolumeResultRecord[]
  readonly showsDetails: boolean
  readonly onShowDetails: (showsDetails: boolean) => void
  /** Answers whether the new name was saved. */
  readonly onRename: (name: string) => Promise<boolean>
  /** Called when the user has saved a name and so finished the measurement. */
  readonly onFinish: () => void
  /** Gives saved records the figures of what is drawn now. */
  readonly onExport: (records: readonly VolumeResultRecord[]) => Promise<readonly VolumeResultRecord[]>
  /** Answers what there is to say about the copy of the image, and undefined if there is none. */
  readonly onCopyPng: () => Promise<string | undefined>
}

const SAVED_SIGN_MS = 2000

/** Shows a saved lesion with its name and figures, and exports it. The panel hands it the focus once the lesion is saved. */
export function ResultCard({ ref, record, changedCm3, allRecords, showsDetails, onShowDetails, onRename, onFinish, onExport, onCopyPng }: ResultCardProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.result' })
  /** The name that the user is typing. Undefined while he is not, so that the record's name is shown. */
  const [typedName, setTypedName] = useState<string>()
  const [message, setMessage] = useState<{ readonly text: 'copied' | 'copyFailed' | 'csvSaved' | 'csvFailed' | 'pngCopied'; readonly remark?: string | undefined }>()
  const named = { ...record, name: typedName ?? record.name }
  const records = allRecords.length > 1 ? allRecords.map((each) => (each.id === record.id ? named : each)) : [named]
  const count = records.length
  const volumeCm3 = changedCm3 ?? record.volumeCm3

  const report = (exportKind: 'copy' | 'csv', isDone: boolean) => {
    const shared = { type: 'volumeMeasured', method: record.method, exportKind } as const
    reportUsage({ ...shared, step: 'export' })
    if (!isDone && exportKind === 'csv') reportUsage({ ...shared, step: 'error', reason: 'export_failed' })
  }
  const copy = async () => {
    const text = onExport(records).then((now) => now.map(resultText).join('\n\n'))
    const isDone = await text.then((written) => navigator.clipboard.writeText(written)).then(() => true, () => false)
    report('copy', isDone)
    setMessage({ text: isDone ? 'copied' : 'copyFailed' })
  }
  const saveCsv = async () => {
    const table = onExport(records).then((now) => new TextEncoder().encode(resultsCsv(now)))
    const reply = await table.then((bytes) => vexa.saveExportFile(bytes, csvFileName(records), [{ name: 'CSV', extensions: ['csv'] }])).catch(() => ({ ok: false }))
    if ('canceled' in reply) return setMessage(undefined)
    report('csv', reply.ok)
    // Mostly the file is still open in Excel.
    setMessage({ text: reply.ok ? 'csvSaved' : 'csvFailed', remark: 'error' in reply ? reply.error : undefined })
  }
  const copyPng = async () => {
    const remark = await onCopyPng()
    setMessage({ text: remark === undefined ? 'copyFailed' : 'pngCopied', remark })
  }

  return (
    <section ref={ref} tabIndex={-1} aria-label={record.name} className={styles.result} style={{ borderInlineStartColor: record.color }} data-qa="saved-result">
      <NameField name={record.name} typed={typedName} onType={setTypedName} onRename={onRename} onFinish={onFinish} />
      <p className={styles.savedVolume}>
        <strong>{formatCm3(volumeCm3)}</strong> <small>({cm3Digits(volumeCm3)} mL)</small>
      </p>
      {changedCm3 === undefined && <Details record={record} isOpen={showsDetails} onOpen={onShowDetails} />}
      <div className={styles.exports}>
        <Button icon={<Copy />} onClick={() => void copy()} {...tooltip(count > 1 ? t('copyAll', { count }) : t('copy'))}>
          {count > 1 ? t('copyAllShort', { count }) : t('copyShort')}
        </Button>
        <Button icon={<FileSpreadsheet />} onClick={() => void saveCsv()} {...tooltip(count > 1 ? t('saveCsvAll', { count }) : t('saveCsv'))}>
          {count > 1 ? t('saveCsvAllShort', { count }) : t('saveCsvShort')}
        </Button>
        <Button icon={<Image />} onClick={() => void copyPng()} {...tooltip(t('copyPng'))}>{t('copyPngShort')}</Button>
      </div>
      {message && <p role="status" className={styles.quiet}>{t(message.text)}{message.remark && `. ${message.remark}`}</p>}
    </section>
  )
}

type NameFieldProps = Pick<ResultCardProps, 'onRename' | 'onFinish'> & {
  readonly name: string
  readonly typed: string | undefined
  readonly onType: Dispatch<SetStateAction<string | undefined>>
}

/**
 * The field for the name. Enter and the button save the name and finish the measurement, while leaving the field only
 * saves the name.
 */
function NameField({ name, typed, onType, onRename, onFinish }: NameFieldProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.result' })
  const [isJustSaved, setJustSaved] = useState(false)
  const id = useId()
  const isChanged = typed !== undefined && typed.trim() !== name
  useEffect(() => {
    if (!isJustSaved) return undefined
    const timer = setTimeout(() => setJustSaved(false), SAVED_SIGN_MS)
    return () => clearTimeout(timer)
  }, [isJustSaved])

  /** Answers whether the lesion has got a new name. */
  const commit = async (): Promise<boolean> => {
    const next = typed?.trim() || t('defaultName', { n: 1 })
    onType(undefined)
    if (typed === undefined || next === name) return false
    if (!(await onRename(next))) {
      // What was typed stays in the field, so that it can be saved later.
      onType((typedSince) => typedSince ?? next)
      return false
    }
    setJustSaved(true)
    return true
  }
  const finish = async () => {
    if (await commit()) onFinish()
  }
  const leave = useEffectEvent(() => void commit())
  useEffect(() => {
    // The field keeps the focus while its window closes.
    const listener = () => leave()
    window.addEventListener('pagehide', listener)
    return () => window.removeEventListener('pagehide', listener)
  }, [])
  return (
    <div className={styles.name}>
      <label htmlFor={id}>{t('name')}</label>
      <input
        id={id}
        maxLength={MAX_RESULT_NAME_CHARS}
        value={typed ?? name}
        onChange={({ target }) => onType(target.value)}
        onBlur={() => void commit()}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          if (isChanged) void finish()
          else event.currentTarget.blur()
        }}
      />
      <Button
        variant={isChanged ? 'primary' : 'plain'} icon={isJustSaved && !isChanged && <Check />} disabled={!isChanged}
        // A press on the button must not take the focus from the field. That would save the name, which disables the
        // button before it is pressed.
        onPointerDown={(event) => event.preventDefault()}
        onClick={() => void finish()}
      >
        {t(isJustSaved && !isChanged ? 'nameSaved' : 'nameSave')}
      </Button>
    </div>
  )
}

type DetailsProps = Pick<ResultCardProps, 'record'> & { readonly isOpen: boolean; readonly onOpen: (isOpen: boolean) => void }

function Details({ record, isOpen, onOpen }: DetailsProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const { method, seriesDescription, spacingMm, spacingGrade, uncertainty, signal, voxelCount, createdAt } = record
  const rows = [
    ['method', t(`result.method.${method}`)],
    ['series', seriesDescription || '—'],
    ['spacing', `${formatNumber(spacingMm, { decimals: 2 })} mm · ${t(`spacing.gradeShort.${spacingGrade}`)}`],
    ['uncertainty', uncertainty && formatShells(uncertainty)],
    ['diameters', formatDiameters(record)],
    [signal?.unit === 'HU' ? 'hu' : 'signal', signal && [signal.mean, signal.min, signal.max].map((value) => formatValue(value)).join(' / ')],
    ['voxels', `${voxelCount}`],
    ['date', localTime(createdAt)],
  ] as const
  return (
    <details className={styles.details} open={isOpen} onToggle={({ currentTarget }) => onOpen(currentTarget.open)}>
      <summary>
        <ChevronRight aria-hidden />
        {t('result.details')}
      </summary>
      <dl>
        {rows.map(([name, value]) => value && (
          <div key={name}>
            <dt>{t(`result.field.${name}`)}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
    </details>
  )
}
