import { release as osRelease } from 'node:os'
import path from 'node:path'
import { resolveDistributionChannel, STORE_FEED_URL, UPDATE_FEED_BASE_URL, UPDATE_PUBLIC_KEY } from '#shared/settings/build-settings.ts'
import { version } from '../../package.json'
import { askingPage, handle } from '../core/requests.ts'
import { userDataFolder } from '../core/user-data-folder.ts'
import { removeUpdateLeftovers, keepVersion } from './staged-update.ts'
import { findStoreNotice } from './store-notice.ts'
import { createUpdateService, type UpdateService } from './update-service.ts'

const DISABLED: UpdateService = {
  check: async () => ({ status: 'ok', updateInfo: null }),
  download: async () => ({ ok: false, message: 'no_update_offered' }),
  install: async () => ({ ok: false, message: 'not_downloaded' }),
}

/** A copy from the app store can only tell the user that the store has a newer version. */
const STORE: UpdateService = {
  ...DISABLED,
  async check(page) {
    const notice = await findStoreNotice(fetch, STORE_FEED_URL, version)
    if (notice) page.send('app:updateAvailable', notice)
    return { status: 'ok', updateInfo: null }
  },
}

type Installation = {
  /** The file of the packaged program. Undefined when the program runs from its sources, which are never updated. */
  readonly program?: string
  /** Ends the program for the new version, as soon as its windows can close. */
  quitForUpdate(): void
  /** Whether the new version is to be started. Called once the program has ended. */
  startsAgain(): boolean
}

function serviceFor({ program, quitForUpdate, startsAgain }: Installation): UpdateService {
  if (!program) return DISABLED
  if (resolveDistributionChannel(process.env.ORVELLE_DISTRIBUTION) === 'store') return STORE_FEED_URL ? STORE : DISABLED
  const installed = { applicationFolder: path.dirname(program), program: path.basename(program) }
  const downloadFolder = path.join(userDataFolder(), 'updates')
  const tidyVersions = async () => {
    keepVersion(installed.applicationFolder, version)
    await removeUpdateLeftovers(installed, version, downloadFolder)
  }
  void tidyVersions().catch((error: unknown) => console.warn('[autoUpdater] leftovers of an update stay', error))
  if (!UPDATE_FEED_BASE_URL || !UPDATE_PUBLIC_KEY) return DISABLED
  return createUpdateService({
    fetch,
    feedBase: UPDATE_FEED_BASE_URL,
    publicKey: UPDATE_PUBLIC_KEY,
    currentVersion: version,
    ...installed,
    downloadFolder,
    quit: quitForUpdate,
    startsAgain,
    atExit: (work) => void process.once('exit', work),
  })
}

export function registerUpdateRequests(installation: Installation) {
  const service = serviceFor(installation)
  return handle({
    'app:getVersion': () => version,
    'app:getPlatform': () => process.platform,
    'app:getOsRelease': osRelease,
    'app:checkForUpdates': () => service.check(askingPage()),
    'app:downloadUpdate': () => service.download(askingPage()),
    'app:installUpdate': () => service.install(askingPage()),
  })
}
