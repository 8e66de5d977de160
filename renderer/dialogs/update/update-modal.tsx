/*
 * Turns the state of an update into a dialog: title, text, progress bar and buttons all follow
 * from `state.kind`. The component keeps no state of its own. Its buttons call `updateActions`,
 * which change the `appUpdate` store or turn to the host. The kind is also the key of the dialog,
 * so a new kind mounts a new dialog, while the progress of a download updates the same one.
 */
import { Download, ExternalLink, RefreshCw } from 'lucide-react'
import { useTranslation } from 'react-i18next'
import type { UpdateErrorCode } from '#shared/windows/window-records.ts'
import { Button, Dialog, ProgressBar } from '../../ui/index.ts'
import { updateActions } from './app-updater.ts'
import styles from './update-modal.module.css'
import type { UpdateState } from './update-state.ts'

const TITLES = {
  available: 'titleAvailable', storeAvailable: 'titleStoreAvailable', downloading: 'titleDownloading', ready: 'titleReady', error: 'titleError',
} as const

/**
 * `satisfies` makes the compiler demand a text for each UpdateErrorCode, while `as const` keeps
 * the exact key names in the type.
 */
const ERRORS = {
  network: 'bodyErrorNetwork',
  checksum: 'bodyErrorChecksum',
  publisher: 'bodyErrorPublisher',
  verify_failed: 'bodyErrorVerifyFailed',
  disk: 'bodyErrorDisk',
  cancelled: 'bodyErrorCancelled',
  other: 'bodyErrorOther',
} as const satisfies Readonly<Record<UpdateErrorCode, string>>

/**
 * The kinds whose text needs neither a percentage nor an error code. The `in` test below keeps
 * "downloading" and "error" out, so exactly one of the three conditions yields a text.
 */
const BODIES = { available: 'bodyAvailable', storeAvailable: 'bodyStoreAvailable', ready: 'bodyReady' } as const

/**
 * An idle update has no title or text, so the caller must leave the modal out in that state.
 */
type Shown = Exclude<UpdateState, { kind: 'idle' }>

/** Shows the state of an update. It is dark in both themes. */
export function UpdateModal({ state }: { readonly state: Shown }) {
  const { t } = useTranslation()
  const isDownloading = state.kind === 'downloading'
  // Keeps the value from 0 to 100, so a report of 104 shows as 100 and does not overfill the bar.
  // The text takes it rounded and the bar takes it as a fraction: 42.6 becomes 43 and 0.426.
  const percent = isDownloading ? Math.min(100, Math.max(0, state.percent)) : 0
  const title = t(`update.${TITLES[state.kind]}`, { version: state.version ?? '' })
  return (
    <Dialog
      key={state.kind}
      className="dark"
      width="medium"
      title={
        <span className={styles.title}>
          <img src="/icon.svg" alt={t('appName')} />
          {title}
        </span>
      }
      describedBy="update-text"
      closeLabel={t('update.later')}
      onClose={updateActions.dismiss}
      closesOnBackdrop={false}
      blursPage
      actions={!isDownloading && <Actions state={state} />}
    >
      {/* The text has the focus, not a button. The dialog opens by itself, and a key that was meant for an image or a
          text field must not answer it unread. */}
      <p id="update-text" className={styles.text} tabIndex={-1} data-first-stop>
        {state.kind === 'downloading' && t('update.bodyDownloading', { percent: Math.round(percent) })}
        {state.kind === 'error' && t(`update.${ERRORS[state.code]}`)}
        {state.kind in BODIES && t(`update.${BODIES[state.kind as keyof typeof BODIES]}`)}
      </p>
      {isDownloading && (
        <div className={styles.progress}>
          <ProgressBar label={title} value={percent / 100} />
        </div>
      )}
    </Dialog>
  )
}

/**
 * Serves each kind but "downloading", for which the modal renders no buttons.
 */
function Actions({ state: { kind } }: { readonly state: Shown }) {
  const { t } = useTranslation()
  // The functions can be taken out of their object because none of them uses `this`.
  const { dismiss, download, install, openStore, openWebsiteDownload, retry } = updateActions
  // Retrying downloads again if the error state permits it, and otherwise looks for a new version.
  // The way to the website changes no state, so the dialog stays open behind it.
  if (kind === 'error') {
    return (
      <>
        <Button className={styles.secondary ?? ''} onClick={dismiss}>
          {t('update.dismiss')}
        </Button>
        <Button className={styles.secondary ?? ''} icon={<ExternalLink />} onClick={openWebsiteDownload}>
          {t('update.downloadFromWebsite')}
        </Button>
        <Button variant="primary" icon={<RefreshCw />} onClick={retry}>
          {t('update.tryAgain')}
        </Button>
      </>
    )
  }
  // There is no button for later here. Closing the dialog does that, as `onClose` dismisses the
  // notice.
  if (kind === 'ready') {
    return (
      <Button variant="primary" icon={<RefreshCw />} onClick={install}>
        {t('update.restart')}
      </Button>
    )
  }
  // Only "available" and "storeAvailable" get this far. Opening the store also dismisses the
  // notice, whereas a download reports its start before the host has answered.
  return (
    <>
      <Button className={styles.secondary ?? ''} onClick={dismiss}>
        {t('update.later')}
      </Button>
      {kind === 'storeAvailable' ? (
        <Button variant="primary" icon={<ExternalLink />} onClick={openStore}>
          {t('update.openStore')}
        </Button>
      ) : (
        <Button variant="primary" icon={<Download />} onClick={download}>
          {t('update.download')}
        </Button>
      )}
    </>
  )
}
