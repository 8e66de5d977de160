/** Guides the user through an update, between what the host reports and what the user answers. */
import { createStore } from 'zustand/vanilla'
import { WEBSITE_URL } from '#shared/settings/build-settings.ts'
import { leaveWindow, takeWorkBack } from '../../leaving/index.ts'
import { endAll, pageLocale } from '../../ui/index.ts'
import { afterUpdateEvent, IDLE, type UpdateEvent, type UpdateState } from './update-state.ts'

/** Leaves the network and the disk to the first images. */
const FIRST_CHECK_MS = 20_000

export const appUpdate = createStore((): { readonly state: UpdateState } => ({ state: IDLE }))

const dispatch = (event: UpdateEvent) => appUpdate.setState(({ state }) => ({ state: afterUpdateEvent(state, event) }))

async function download(): Promise<void> {
  dispatch({ type: 'downloadStarted' })
  const { ok, message } = await vexa.downloadUpdate().catch((error: unknown) => ({ ok: false, message: String(error) }))
  if (!ok) dispatch({ type: 'refused', code: 'other', canRetryDownload: message !== 'no_update_offered' })
}

async function install(): Promise<void> {
  const { ok } = await vexa.installUpdate().catch(() => ({ ok: false }))
  if (ok) return
  takeWorkBack()
  dispatch({ type: 'refused', code: 'other', canRetryDownload: false })
}

/** Looks for a new version because the user has asked for it. A failure is then reported, unlike after the start. */
async function checkAgain(): Promise<void> {
  dispatch({ type: 'dismissed' })
  const { status } = await vexa.checkForUpdates().catch(() => ({ status: 'error' }))
  if (status === 'error') dispatch({ type: 'refused', code: 'network', canRetryDownload: false })
}

export const updateActions = {
  dismiss: () => dispatch({ type: 'dismissed' }),
  download: () => void download(),
  // The program ends for the installation.
  install: () => leaveWindow(() => void install()),
  retry() {
    const { state } = appUpdate.getState()
    if (state.kind === 'error') void (state.canRetryDownload ? download() : checkAgain())
  },
  openStore() {
    const { state } = appUpdate.getState()
    if (state.kind === 'storeAvailable') void vexa.openExternal(state.storeUrl)
    dispatch({ type: 'dismissed' })
  },
  openWebsiteDownload: () => void vexa.openExternal(`${WEBSITE_URL}/${pageLocale()}/download/`),
}

/** Asks the host for a new version, and listens to what it says of one. Answers the function that ends this. */
export function followUpdates(): () => void {
  // The outcome comes as an event. Many computers are never online, which is no failure to show.
  const firstCheck = setTimeout(() => void vexa.checkForUpdates().catch(() => {}), FIRST_CHECK_MS)
  return endAll([
    () => clearTimeout(firstCheck),
    vexa.onUpdateAvailable((notice) => dispatch({ type: 'offered', notice })),
    vexa.onUpdateDownloadProgress(({ percent }) => dispatch({ type: 'progress', percent })),
    vexa.onUpdateDownloaded(({ version }) => dispatch({ type: 'downloaded', version })),
    vexa.onUpdateError(({ message, code }) => {
      console.warn('[update]', message)
      dispatch({ type: 'failed', code })
    }),
  ])
}
