import { Check, Plus, Save } from 'lucide-react'
import { useRef, useState, type ReactNode } from 'react'
import { useTranslation } from 'react-i18next'
import { useStore } from 'zustand'
import { Button, Notice, Spinner, tooltip } from '../../ui/index.ts'
import { acceptGhosts } from '../draw/ghosts.ts'
import { activeLesion, canAddLesion, MAX_LESIONS_PER_CELL, type Method } from '../../lesions/index.ts'
import { measuredIn } from '../measured/measured-cell.ts'
import { useActiveLesion, useLesions, useMeasuredCell, useMeasuredSeries, useStack, useUnshowable } from '../measured/use-measured-cell.ts'
import { savedOf } from '../results/study-results.ts'
import { presentRecords } from '../saving/build-record.ts'
import { keepVersion } from '../saving/changed-elsewhere.ts'
import { renameSaved } from '../saving/delete-saved.ts'
import { saveLesions, saves } from '../saving/save-lesions.ts'
import { isSavedUnchanged, savedElsewhere, slicesToCheck, volumeOf } from '../saving/unsaved.ts'
import { saveErrorText, whyNotSavableText } from '../saving/why-not-savable.ts'
import { useIsOnScreenOnly, useIsSaved, useRecordsOf } from '../saving/use-results.ts'
import styles from './cards.module.css'
import { copySavedPicture } from './copy-saved-picture.ts'
import { beginNewLesion } from './new-lesion.ts'
import { NoticeInView } from './notice-in-view.tsx'
import { ResultCard } from './result-card.tsx'

/** Saves the active lesion, and shows what was saved of it. */
export function SaveControls({ method, children }: { readonly method: Method; readonly children?: ReactNode }) {
  const { t } = useTranslation('viewer', { keyPrefix: 'volumeMeasure' })
  const cell = useMeasuredCell()
  const series = useMeasuredSeries()
  const lesions = useLesions((state) => state.lesions)
  const stack = useStack()
  const hasRoom = useLesions(canAddLesion)
  const lesion = useActiveLesion()
  const isSaving = useStore(saves, ({ running }) => running.has(lesion.id))
  const error = useStore(saves, ({ errors }) => errors.get(lesion.id))
  const records = useRecordsOf(series.studyInstanceUID, lesions)
  const record = records.find(({ id }) => id === lesion.saved?.record.id)

  const hindrance = whyNotSavableText(lesion, stack)
  const isKept = useIsSaved()
  const unshowable = useUnshowable()
  // Another hindrance is told first.
  const filledIn = isKept || hindrance ? 0 : slicesToCheck(lesion, stack, unshowable)
  const whyNot = filledIn > 0 ? t('result.acceptInterpolatedNote', { count: filledIn }) : hindrance
  // While a lesion is being saved, the list is ahead of it.
  const isElsewhere = !isSaving && record !== undefined && savedElsewhere(lesion, [record]) !== undefined
  const isOnScreenOnly = useIsOnScreenOnly(series.studyInstanceUID, isKept ? record : undefined)
  const canSave = hindrance === undefined
  const begin = () => beginNewLesion(cell, method)

  const [showsDetails, setShowsDetails] = useState(false)
  const card = useRef<HTMLElement>(null)
  const save = async () => {
    await saveLesions(cell, [lesion.id])
    // The button that had the focus has gone.
    requestAnimationFrame(() => document.activeElement === document.body && card.current?.focus({ preventScroll: true }))
  }
  /** Begins the next lesion once this one is saved with all corrections. Otherwise the panel goes on saying why it is not. */
  const finish = async () => {
    if (!isKept && !whyNot) await saveLesions(cell, [lesion.id])
    const now = measuredIn(cell)
    const active = activeLesion(now)
    // Where the disk is slow, the user may have gone on to another lesion by himself.
    if (active.id === lesion.id && isSavedUnchanged(active, now.stack, savedOf(series))) begin()
  }

  return (
    <div className={styles.controls}>
      {isElsewhere && (
        <NoticeInView tone="warning">
          {t('result.elsewhere.message')}
          {(['both', 'own', 'other'] as const).map((kept) => (
            <Button key={kept} className={styles.accept} disabled={kept !== 'other' && !canSave} onClick={() => void keepVersion(cell, lesion, kept)}>
              {t(`result.elsewhere.${kept}`)}
            </Button>
          ))}
        </NoticeInView>
      )}
      {isOnScreenOnly && (canSave || isKept) && <NoticeInView tone="warning">{t('result.notRemembered')}</NoticeInView>}
      {error && !isSaving && <NoticeInView tone="error">{saveErrorText(error, lesion, savedOf(series))}</NoticeInView>}
      {filledIn > 0 && (
        <>
          <Notice tone="warning">{whyNot}</Notice>
          <Button icon={<Check />} className={styles.acceptAll} onClick={() => void acceptGhosts(cell, lesion.id)}>
            {t('result.acceptInterpolated', { count: filledIn })}
          </Button>
        </>
      )}
      {!isKept && !isElsewhere && (
        <Button
          variant="primary" icon={isSaving ? <Spinner label={t('result.save')} /> : <Save />} disabled={whyNot !== undefined || isSaving}
          onClick={() => void save()} {...(whyNot && tooltip(whyNot))}
        >
          {t(record ? 'result.saveChanges' : 'result.save')}
        </Button>
      )}
      {record && (
        <ResultCard
          key={record.id}
          ref={card}
          record={record}
          changedCm3={isKept ? undefined : volumeOf(lesion, stack)}
          allRecords={records}
          showsDetails={showsDetails}
          onShowDetails={setShowsDetails}
          onRename={(name) => renameSaved(series, record, name)}
          onFinish={() => void finish()}
          onExport={(chosen) => presentRecords(chosen, measuredIn(cell))}
          onCopyPng={() => copySavedPicture(cell, record)}
        />
      )}
      {(record || canSave || children) && (
        <div className={styles.actions}>
          {(record || canSave) && (
            <Button
              icon={<Plus />} disabled={!hasRoom} onClick={begin}
              {...(!hasRoom && tooltip(t('lesions.full', { max: MAX_LESIONS_PER_CELL })))}
            >
              {t('result.newMeasurement')}
            </Button>
          )}
          {children}
        </div>
      )}
    </div>
  )
}
