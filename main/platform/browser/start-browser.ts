/** Starts the first installed browser that shows the program's page. Otherwise tells what keeps each of them from that. */
import { setTimeout as delay } from 'node:timers/promises'
import { startFailure } from '../../core/start-failure.ts'
import { browserFlags } from './browser-flags.ts'
import { spawnBrowser, type BrowserProcess } from './browser-process.ts'
import { discardCrashReports } from './crash-reports.ts'
import { BrowserEnded } from './devtools-pipe.ts'
import type { InstalledBrowser } from './find-browser.ts'
import { leadToPage, type PageSource } from './first-page.ts'
import { noteGraphics } from './graphics.ts'
import { lastBrowser, noteLastBrowser } from './last-browser.ts'
import { prepareProfileFolder, watchFolderUse } from './profile-folder.ts'
import { noteRoute, routesToTry } from './route.ts'

/** The oldest version with which the program has been seen to work. */
export const OLDEST_VERSION = 120

/** How long the browser of a program that was killed may take to leave the profile. */
const PROFILE_FREE_MS = 5000
/** A browser that is read from a slow disk for the first time takes long, and one that waits for something else never answers. */
const ANSWER_LIMIT_MS = 60_000

/** Ends a browser that does not answer in time, which makes the answer fail. */
async function inTime<T>({ kill }: BrowserProcess, answer: Promise<T>): Promise<T> {
  const limit = setTimeout(kill, ANSWER_LIMIT_MS)
  return answer.finally(() => clearTimeout(limit))
}

async function spawnAnswering({ name, program }: InstalledBrowser, profileFolder: string, flags: readonly string[]): Promise<BrowserProcess> {
  for (let end: number | undefined; ; await delay(200)) {
    const isFolderUsed = watchFolderUse(profileFolder)
    const browser = await spawnBrowser(program, profileFolder, flags)
    const started = Date.now()
    const refuse = async (reason: 'folderPrescribed' | 'controlForbidden' | 'browserTooOld') => {
      browser.kill()
      await browser.ended
      throw await startFailure(reason, { browser: name, oldest: String(OLDEST_VERSION) })
    }
    const version = browser.devTools.send('Browser.getVersion').then(({ product }) => Number(/\/(\d+)/.exec(product)?.[1]), () => 'ended' as const)
    const answer = await inTime(browser, Promise.race([version, browser.forbidden]))
    if (answer === undefined) return refuse('controlForbidden')
    if (answer !== 'ended') {
      if (answer < OLDEST_VERSION) return refuse('browserTooOld')
      return isFolderUsed() ? browser : refuse('folderPrescribed')
    }
    // Where another browser still holds the profile, the new one leaves everything to it and ends.
    const isLeftToOther = (await browser.ended) === 0
    if (isLeftToOther && !isFolderUsed()) return refuse('folderPrescribed')
    if (Date.now() - started >= ANSWER_LIMIT_MS) throw await startFailure('browserSilent', { browser: name })
    const words = browser.lastWords()
    // The first start of an updated browser on Windows may take longer than that, and only puts the new version in its place.
    end ??= Date.now() + PROFILE_FREE_MS
    if (Date.now() > end) throw await startFailure(words ? 'browserEndedSaying' : 'browserEnded', { browser: name, words })
  }
}

/** Answers undefined where the browser could only show a part of all images, unless that is enough. */
async function startOne(installed: InstalledBrowser, userData: string, source: PageSource, isPartEnough: boolean): Promise<BrowserProcess | undefined> {
  const folder = await prepareProfileFolder(installed.program, userData)
  // A run that was killed has left its reports of crashes behind.
  await discardCrashReports(folder)
  for (const route of routesToTry(folder)) {
    const expected = source.expectBrowser()
    const browser = await spawnAnswering(installed, folder, browserFlags(folder, route, source.port))
    const arrival = await inTime(browser, leadToPage(browser.devTools, source.cookie, expected, isPartEnough)).catch((error: Error) => error)
    if ('page' in arrival && arrival.page === 'reached' && arrival.showsAll) {
      noteRoute(folder, route)
      noteGraphics(browser.devTools, folder)
      return browser
    }
    if (!(arrival instanceof BrowserEnded)) browser.kill()
    const code = await inTime(browser, browser.ended)
    // Code 0 means that the user has closed the window; with any other the browser has crashed.
    if (arrival instanceof BrowserEnded && code === 0) throw arrival
    if (arrival instanceof Error) break
    if (arrival.page === 'reached') return undefined
    if (arrival.page === 'refused') throw await startFailure(arrival.reason, { browser: installed.name })
  }
  throw await startFailure('browserRefused', { browser: installed.name })
}

/** Fails with a `BrowserEnded` when the user has closed the window meanwhile. */
export async function startBrowser(installed: readonly InstalledBrowser[], userData: string, source: PageSource): Promise<BrowserProcess> {
  const last = lastBrowser(userData)
  const reasons: string[] = []
  const partly: InstalledBrowser[] = []
  for (const browser of installed.toSorted((a, b) => Number(b.program === last) - Number(a.program === last))) {
    try {
      const started = await startOne(browser, userData, source, installed.length === 1 || browser.program === last)
      if (!started) partly.push(browser)
      else {
        noteLastBrowser(userData, browser, installed)
        return started
      }
    } catch (error) {
      if (error instanceof BrowserEnded) throw error
      reasons.push((error as Error).message)
    }
  }
  const [best] = partly
  const started = best && (await startOne(best, userData, source, true))
  if (!started) throw await startFailure('noBrowserWorks', { reasons: reasons.join('\n\n') })
  noteLastBrowser(userData, best, installed)
  return started
}
