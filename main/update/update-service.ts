/** Offers, fetches and installs new versions. Only the page that asked for a step hears of its outcome. */
import { spawn } from 'node:child_process'
import { rm } from 'node:fs/promises'
import path from 'node:path'
import semver from 'semver'
import type { MainAnalyticsEvent } from '#shared/windows/window-records.ts'
import type { Page } from '../core/requests.ts'
import { downloadArtifact, verifyReleaseArtifactReady } from './artifact.ts'
import { fetchRelease, pickPrimaryArtifact, resolveUpdateArtifactUrl, type Release, type ReleaseFile } from './release-feed.ts'
import type { Fetch } from './secure-fetch.ts'
import { requirePublisher } from './release-signature.ts'
import { newestVersion, putInPlace, stageUpdate, waitingProgram } from './staged-update.ts'
import { classifyUpdateError } from './update-error.ts'

/** A release is sometimes announced a little before its files can be had. */
export const PREFLIGHT_RETRY_MS = 15 * 60_000

type UpdateServiceOptions = {
  readonly fetch: Fetch
  readonly feedBase: string
  /** Nothing is installed that this key does not confirm. */
  readonly publicKey: string
  readonly currentVersion: string
  readonly applicationFolder: string
  /** The program's file in that folder. */
  readonly program: string
  readonly downloadFolder: string
  /** Ends the program in good order, as soon as its windows can close. */
  quit(): void
  /** Whether the program has ended in order to start the new version. */
  startsAgain(): boolean
  /** Runs the work at the very end of the process, where it must be synchronous. */
  atExit(work: () => void): void
}

type Failure = { readonly ok: false; readonly message: string }
type Offer = { readonly version: string; readonly artifact: ReleaseFile; readonly address: string }

export type UpdateService = {
  check(page: Page): Promise<{ status: 'ok'; updateInfo: Release | null } | { status: 'error'; message: string }>
  download(page: Page): Promise<{ ok: true } | Failure>
  install(page: Page): Promise<{ ok: true } | Failure>
}

type Stage = Extract<MainAnalyticsEvent, { type: 'update_event' }>['stage']

function count(page: Page, stage: Stage, code: ReturnType<typeof classifyUpdateError> | 'none' = 'none'): void {
  page.send('analytics:mainEvent', { type: 'update_event', stage, code })
}

function tellFailure(page: Page, error: unknown): string {
  console.error('[autoUpdater]', error)
  const message = error instanceof Error ? error.message : String(error)
  const code = classifyUpdateError(error)
  page.send('app:updateError', { message, code })
  count(page, 'failed', code)
  return message
}

/** Fetches the offered version and unpacks it in the program's folder, where it waits for the program to end. */
async function fetchAndStage(options: UpdateServiceOptions, { version, artifact, address }: Offer, onProgress: (percent: number) => void): Promise<void> {
  requirePublisher(options.publicKey, version, artifact)
  const archive = path.join(options.downloadFolder, `${version}.zip`)
  try {
    await downloadArtifact(options.fetch, address, artifact, archive, onProgress)
    await stageUpdate(archive, options, version)
  } finally {
    await rm(archive, { force: true })
  }
}

/** Puts in place what waits, also when an earlier run has fetched it, or another copy of the program. */
function installWaiting(options: UpdateServiceOptions): void {
  const startDetached = (program: string, ...args: string[]) => spawn(program, args, { detached: true, stdio: 'ignore' }).unref()
  try {
    putInPlace(options)
  } catch (error) {
    // Windows does not replace the file of this program before it has ended. The new version then does it itself.
    const waiting = waitingProgram(options)
    if (waiting) return startDetached(waiting, ...(options.startsAgain() ? ['--start'] : []))
    console.error('[autoUpdater] install failed', error)
  }
  if (options.startsAgain()) startDetached(path.join(options.applicationFolder, options.program))
}

export function createUpdateService(options: UpdateServiceOptions): UpdateService {
  const { fetch, feedBase } = options
  let offer: Offer | undefined
  let retry: NodeJS.Timeout | undefined
  /** The pages that hear of a release once its files can be had. */
  const waitingPages = new Set<Page>()
  let running: Promise<void> | undefined
  const downloadingPages = new Set<Page>()
  /** What runs after the next start, unless something newer is fetched. */
  const nextVersion = () => newestVersion(options.applicationFolder) ?? options.currentVersion
  options.atExit(() => installWaiting(options))

  function findOffer(release: Release): Offer | undefined {
    const artifact = pickPrimaryArtifact(release)
    const address = artifact && resolveUpdateArtifactUrl(artifact.url, feedBase)
    return address ? { version: release.version, artifact, address } : undefined
  }

  async function offerRelease(page: Page, release: Release): Promise<void> {
    const found = findOffer(release)
    if (!found) {
      console.warn('[autoUpdater] update-available without installer metadata; skipping UI')
      return
    }
    const problem = await verifyReleaseArtifactReady(fetch, found.address, found.artifact.size)
    if (problem) {
      console.warn('[autoUpdater] release preflight failed; will retry:', problem)
      waitingPages.add(page)
      retry ??= setTimeout(() => {
        retry = undefined
        const pages = [...waitingPages]
        waitingPages.clear()
        for (const each of pages) void check(each)
      }, PREFLIGHT_RETRY_MS).unref()
      return
    }
    offer = found
    page.send('app:updateAvailable', { version: release.version })
    count(page, 'available')
  }

  const check: UpdateService['check'] = async (page) => {
    try {
      const release = await fetchRelease(fetch, feedBase)
      if (!semver.gt(release.version, nextVersion())) {
        page.send('app:updateNotAvailable', undefined)
        return { status: 'ok', updateInfo: null }
      }
      void offerRelease(page, release)
      return { status: 'ok', updateInfo: release }
    } catch (error) {
      // The program checks at every start. Many computers are never online, or a login page answers: that is no failure to show.
      const { message } = error as Error
      console.warn('[autoUpdater] no answer from the update server:', message)
      return { status: 'error', message }
    }
  }

  async function stage(offered: Offer): Promise<void> {
    const release = await fetchRelease(fetch, feedBase)
    // Since the offer the same version may have been published once more, with another archive and signature.
    const published = release.version === offered.version ? findOffer(release) : undefined
    await fetchAndStage(options, published ?? offered, (percent) => {
      for (const page of downloadingPages) page.send('app:updateDownloadProgress', { percent })
    })
  }

  return {
    check,
    async download(page) {
      if (!offer) return { ok: false, message: 'no_update_offered' }
      downloadingPages.add(page)
      try {
        // Another window or copy of the program may have fetched it since the offer.
        if (semver.gt(offer.version, nextVersion())) await (running ??= stage(offer).finally(() => (running = undefined)))
        page.send('app:updateDownloaded', { version: nextVersion() })
        count(page, 'downloaded')
        return { ok: true }
      } catch (error) {
        return { ok: false, message: tellFailure(page, error) }
      } finally {
        downloadingPages.delete(page)
      }
    },
    async install(page) {
      if (!semver.gt(nextVersion(), options.currentVersion)) return { ok: false, message: 'not_downloaded' }
      count(page, 'installed')
      options.quit()
      return { ok: true }
    },
  }
}
