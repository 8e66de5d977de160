import { useTranslation } from 'react-i18next'
import { openAbout } from '../../dialogs/index.ts'
import { tooltip } from '../../ui/index.ts'
import { countIndex, isBusy, useScanSession } from '../../session/index.ts'
import { ScanProgress } from './scan-progress.tsx'
import styles from './status-bar.module.css'

/** The foot of the window, which tells what is open and what is going on. */
export function StatusBar() {
  const { t } = useTranslation()
  const isReading = useScanSession(isBusy)
  const path = useScanSession(({ openedPath }) => openedPath)
  return (
    <footer className={styles.bar}>
      <div className={styles.source}>
        {!isReading && <Status />}
        {path && (
          <span className={styles.path} {...tooltip(path)}>
            {/* A path that is too long is cut off at its front by writing it from right to left. The element keeps its
                slashes in order all the same. */}
            <bdi>{path}</bdi>
          </span>
        )}
      </div>
      <ScanProgress place="foot" />
      <span className={styles.about}>
        <button type="button" {...tooltip(t('statusBar.creatorTitle'))} onClick={openAbout}>
          {[t('statusBar.creator'), t('statusBar.creatorRole')].join(' · ')}
        </button>
        {` · ${t('statusBar.footer')}`}
      </span>
    </footer>
  )
}

function Status() {
  const { t } = useTranslation()
  const status = useScanSession(({ scanStatus }) => scanStatus)
  const index = useScanSession((session) => session.index)
  if (status === 'error') return <span className={styles.failed}>{t('statusBar.error')}</span>
  if (status !== 'done' || !index) return <span>{t('statusBar.ready')}</span>
  if (index.patients.length === 0) return null
  return <span className={styles.counts}>{t('statusBar.indexed', countIndex(index))}</span>
}
