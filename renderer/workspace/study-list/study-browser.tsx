import { ChevronRight, TriangleAlert } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { useShallow } from 'zustand/react/shallow'
import { Spinner, tooltip } from '../../ui/index.ts'
import { PanelHeader } from '../panels/panel-header.tsx'
import { useDiscSecondsLeft } from '../progress/disc-time-left.ts'
import { useScanActivity } from '../progress/scan-activity.ts'
import { useRenderCount } from '../progress/scan-render-counts.ts'
import { timeLeftText } from '../progress/time-left.ts'
import { hasStudies, isBusy, useScanSession } from '../../session/index.ts'
import { refusedFolders } from './refused-files.ts'
import styles from './study-browser.module.css'
import { StudyList } from './study-list.tsx'

/** Shows what the open source holds: patients, their studies, and the series to choose from. */
export function StudyBrowser() {
  useRenderCount('data')
  const { t } = useTranslation()
  const images = useScanSession(({ scan }) => scan?.displayableFiles)
  const index = useScanSession((session) => session.index)
  return (
    <>
      <PanelHeader title={t('studyBrowser.title')}>
        {/* This number counts images only, and no reports or other objects. */}
        {images !== undefined && t('studyBrowser.imagesCount', { count: images })}
      </PanelHeader>
      <ListState />
      {index && index.patients.length > 0 && <StudyList index={index} />}
      <CutShortNote />
      <ReadingNote />
      <SkippedNote />
      <RefusedNote />
      <FileLimitNote />
    </>
  )
}

/** Says why the list is empty. After a scan that has failed, it says so above what was found before. */
function ListState() {
  const { t } = useTranslation()
  const activity = useScanActivity()
  const { scanStatus, scanSource } = useScanSession(useShallow(({ scanStatus, scanSource }) => ({ scanStatus, scanSource })))
  const isFilled = useScanSession(hasStudies)
  if (isFilled && scanStatus !== 'error') return null
  if (scanStatus === 'scanning') {
    return (
      <div className={styles.empty}>
        <Spinner label={activity} />
        {activity}
      </div>
    )
  }
  const found = scanSource === 'file' ? t('studyBrowser.fileNotViewable') : t('studyBrowser.noStudies')
  const texts = { idle: t('studyBrowser.openFolderHint'), error: t('studyBrowser.scanError'), done: found }
  return <p className={styles.empty}>{texts[scanStatus]}</p>
}

/** Says that the list still grows, how many of its series are ready, and how long a disc will take. */
function ReadingNote() {
  const { t } = useTranslation()
  const isShown = useScanSession((session) => isBusy(session) && hasStudies(session))
  const series = useScanSession(({ seriesEnrichProgress }) => seriesEnrichProgress)
  const message = useScanActivity()
  const { shown, spoken } = useDiscSecondsLeft()
  const left = shown && timeLeftText(shown, t)
  return (
    isShown && (
      <p className={`${styles.note} ${styles.marked}`}>
        <Spinner />
        <span>
          {series ? t('studyBrowser.seriesEnrichProgress', { ...series, message }) : message}
          {left && <span aria-hidden> · {left}</span>}
        </span>
        <span role="status" className={styles.spoken}>
          {spoken && timeLeftText(spoken, t)}
        </span>
      </p>
    )
  )
}

/** Warns that the list is incomplete. After the user has cancelled a scan, one would take it for everything there is. */
function CutShortNote() {
  const { t } = useTranslation()
  const isShown = useScanSession(({ isCutShort }) => isCutShort)
  return (
    isShown && (
      <p role="status" className={`${styles.note} ${styles.marked} ${styles.cutShort}`}>
        <TriangleAlert aria-hidden />
        {t('studyBrowser.cutShort')}
      </p>
    )
  )
}

function SkippedNote() {
  const { t } = useTranslation()
  const count = useScanSession(({ skippedFiles }) => skippedFiles)
  return count > 0 && <p className={styles.note}>{t('studyBrowser.skippedFiles', { count })}</p>
}

function FileLimitNote() {
  const { t } = useTranslation()
  const count = useScanSession(({ scan }) => scan?.fileLimit)
  return count !== undefined && <p className={styles.note}>{t('studyBrowser.fileLimit', { count })}</p>
}

/** Lists the files that could not be read. An image that is missing from its series must not go unnoticed. */
function RefusedNote() {
  const { t } = useTranslation()
  const scan = useScanSession(({ scan }) => (scan?.refusedFiles ? scan : null))
  const isAllThereIs = useScanSession(({ index }) => !index?.patients.length)
  if (!scan) return null
  // A file that is too large is often a whole examination.
  const isOpen = isAllThereIs || scan.refusals?.some(({ reason }) => reason === 'tooLarge')
  return (
    <details className={styles.note} open={isOpen}>
      <summary>
        <ChevronRight aria-hidden />
        {t('studyBrowser.refusedFiles', { count: scan.refusedFiles })}
      </summary>
      <div className={styles.files}>
        {refusedFolders(scan.refusals ?? [], scan.folderPath).map(({ folder, files }) => (
          <section key={folder}>
            {folder && (
              <h3 {...tooltip(folder)}>
                <bdi>{folder}</bdi>
              </h3>
            )}
            <ul role="list">
              {files.map(({ name, reason }) => (
                <li key={name}>
                  <strong><bdi>{name}</bdi></strong> {t(`studyBrowser.refusal.${reason}`)}
                </li>
              ))}
            </ul>
          </section>
        ))}
      </div>
    </details>
  )
}
