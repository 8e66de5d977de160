import { Box, Eye, EyeOff, Pencil, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import { useTranslation } from 'react-i18next'
import { compareTexts } from '#shared/images/record-order.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { IconButton, Notice, tooltip, useEscape } from '../../ui/index.ts'
import { DeleteQuestion } from '../cards/delete-question.tsx'
import { useMeasuredSeries, useStack } from '../measured/use-measured-cell.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { formatCm3 } from '../results/result-text.ts'
import { deleteAllSaved, deleteSaved } from '../saving/delete-saved.ts'
import { canEditSaved, savedRowState, type SavedRowState } from '../saving/saved-rows.ts'
import { useStudyResults } from '../saving/use-results.ts'
import { FileNotice } from './file-notice.tsx'
import styles from './saved.module.css'

type SavedLesionsPanelProps = {
  readonly isVisible: (record: VolumeResultRecord) => boolean
  readonly onToggle: (record: VolumeResultRecord) => void
  readonly onShowAll: (all: boolean) => void
  readonly onEdit: (record: VolumeResultRecord) => void
  readonly onShow3d: () => void
  readonly onClose: () => void
}

/** Lists the saved lesions of the study. From here they are shown on the image, opened again or deleted. */
export function SavedLesionsPanel({ isVisible, onToggle, onShowAll, onEdit, onShow3d, onClose }: SavedLesionsPanelProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const series = useMeasuredSeries()
  const stack = useStack()
  const { results, remember, saveError } = useStudyResults(series.studyInstanceUID)
  const [asked, setAsked] = useState<string>()
  const [isAskingAll, setAskingAll] = useState(false)
  useEscape(true, onClose)
  // The file has those last that undo has brought back.
  const ordered = results.toSorted((one, other) => compareTexts(one.createdAt, other.createdAt))
  const rows = ordered.map((record) => ({ record, state: savedRowState(record, series.seriesInstanceUID, stack) }))
  const canShowAny = rows.some(({ state }) => state.canShow)
  const has3d = rows.some(({ record, state }) => state.canShow && record.outlines.length > 0)
  const areAllVisible = canShowAny && rows.every(({ record, state }) => !state.canShow || isVisible(record))
  return (
    <aside role="dialog" aria-label={t('savedPanel.title')} className={styles.panel} data-on-image="panel">
      <header>
        <h2>{t('savedPanel.title')}</h2>
        <IconButton
          label={t(areAllVisible ? 'savedPanel.hideAll' : 'savedPanel.showAll')} icon={areAllVisible ? <EyeOff /> : <Eye />} pressed={areAllVisible} disabled={!canShowAny}
          onClick={() => onShowAll(!areAllVisible)}
        />
        <IconButton label={t('savedPanel.deleteAll')} icon={<Trash2 />} disabled={results.length === 0} onClick={() => setAskingAll(!isAskingAll)} />
        {has3d && <IconButton label={t('savedPanel.show3d')} icon={<Box />} onClick={onShow3d} />}
        <IconButton label={t('close')} icon={<X />} onClick={onClose} />
      </header>
      {isAskingAll && results.length > 0 && (
        <div className={styles.question}>
          <p>{t('savedPanel.deleteAllConfirm', { count: results.length })}</p>
          <DeleteQuestion
            onDelete={() => {
              setAskingAll(false)
              deleteAllSaved(series)
            }}
            onKeep={() => setAskingAll(false)}
          />
        </div>
      )}
      {saveError && <Notice tone="error">{t(`result.saveError.${saveError}`)}</Notice>}
      <FileNotice studyInstanceUID={series.studyInstanceUID} />
      {results.length === 0 && <p className={styles.empty}>{t('saved.empty')}</p>}
      <ul role="list">
        {rows.map(({ record, state }) => (
          <li key={record.id} data-shown={(state.canShow && isVisible(record)) || undefined}>
            <ShowButton record={record} state={state} isShown={state.canShow && isVisible(record)} onClick={() => onToggle(record)} />
            {asked === record.id ? (
              <DeleteQuestion
                onDelete={() => {
                  setAsked(undefined)
                  deleteSaved(series, record)
                }}
                onKeep={() => setAsked(undefined)}
              />
            ) : (
              <>
                <IconButton
                  label={t('savedPanel.edit')} hint={t('savedPanel.editTitle')} icon={<Pencil />}
                  disabled={!canEditSaved(state)} onClick={() => onEdit(record)}
                />
                <IconButton label={t('saved.delete')} icon={<Trash2 />} onClick={() => setAsked(record.id)} />
              </>
            )}
          </li>
        ))}
      </ul>
      <label className={styles.storing}>
        <input type="checkbox" checked={remember} onChange={({ target }) => void resultsOfStudy(series.studyInstanceUID).setRemember(target.checked)} />
        {t('saved.remember')}
      </label>
    </aside>
  )
}

type ShowButtonProps = { readonly record: VolumeResultRecord; readonly state: SavedRowState; readonly isShown: boolean; readonly onClick: () => void }

function ShowButton({ record: { name, color, volumeCm3 }, state: { why }, isShown: isPressed, onClick }: ShowButtonProps) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure.savedPanel' })
  return (
    <button
      type="button" className={styles.show} aria-pressed={isPressed} aria-disabled={why ? true : undefined}
      // The second press of a double click would hide the lesion again.
      onClick={({ detail }) => !why && detail < 2 && onClick()}
      {...tooltip(why ? t(`why.${why}`) : t('showTitle'))}
    >
      <i style={{ background: color }} />
      <span {...tooltip(name)}>{name}</span>
      <output>{formatCm3(volumeCm3)}</output>
    </button>
  )
}
