import { CircleAlert, CircleCheck } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import { openAbout } from '../../dialogs/index.ts'
import { Spinner, tooltip } from '../../ui/index.ts'
import { countIndex, useScanSession, type ScanSessionState } from '../../session/index.ts'
import { ScanProgress } from './scan-progress.tsx'
import styles from './status-bar.module.css'

/**
 * The folder that is scanned. Of an archive that is one of the program's own, and after a failure it need not be what has failed, so
 * there what was opened is shown.
 */
const shownPath = ({ scanSource, scanStatus, scan, openedPath }: ScanSessionState) =>
  scanSource === 'zip' || scanStatus === 'error' ? openedPath : (scan?.folderPath ?? openedPath)

/** The foot of the window, which tells what is open and what is going on. */
export function StatusBar() {
  const { t } = useTranslation()
  const path = useScanSession(shownPath)
  return (
    <footer className={styles.bar}>
      {/* Where there is no room for the path, the tooltip still has it. */}
      <div className={styles.source} {...(path && tooltip(path))}>
        <Status />
        {path && (
          <span className={styles.path}>
            {/* A path that is too long is cut off at its front by writing it from right to left. The element keeps its
                slashes in order all the same. */}
            <bdi>{path}</bdi>
          </span>
        )}
      </div>
      <span className={styles.about}>
        <button type="button" {...tooltip(t('statusBar.creatorTitle'))} onClick={openAbout}>
          {t('statusBar.creator')}
        </button>
        {` · ${t('statusBar.creatorRole')} · ${t('statusBar.footer')}`}
      </span>
      <ScanProgress />
    </footer>
  )
}

const MARKS = {
  idle: <span className={styles.dot} />,
  scanning: <Spinner />,
  done: <CircleCheck aria-hidden />,
  error: <CircleAlert aria-hidden />,
}

function Status() {
  const { t } = useTranslation()
  const status = useScanSession(({ scanStatus }) => scanStatus)
  const index = useScanSession((session) => session.index)
  if (status === 'done' && !index?.patients.length) return null
  const texts = { idle: t('statusBar.ready'), scanning: t('statusBar.scanning'), error: t('statusBar.error') }
  const text = status === 'done' ? t('statusBar.indexed', countIndex(index!)) : texts[status]
  return (
    <span className={styles.status} data-status={status}>
      {MARKS[status]}
      <span {...tooltip(text)}>{text}</span>
    </span>
  )
}
