/** Starts the installed browser as a window system of our own: no tabs, no first-run pages, no traffic of its own. */
import { spawn } from 'node:child_process'
import { existsSync, statfsSync } from 'node:fs'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { startFailure } from '../../core/start-failure.ts'
import { crashReportSettings, discardCrashReports } from './crash-reports.ts'
import { BrowserEnded, connectDevTools, type DevTools } from './devtools-pipe.ts'
import { flushSettings } from './flush-settings.ts'
import { graphicsFlags, noteGraphics } from './graphics.ts'
import { makeRoomForSettings } from './make-room.ts'
import { pageAddress, PAGE_HOST } from './page-address.ts'
import { snapOf, throughPipes } from './snap.ts'
import { testSetting } from './test-setting.ts'

export type BrowserProcess = {
  readonly devTools: DevTools
  /** Settles when the process has ended, for whatever reason, with its exit code if it has one. */
  readonly ended: Promise<number | null>
  /** Ends the process from outside, because it may no longer answer. */
  kill(): void
}

const ENOUGH_SHARED_MEMORY = 512 * 1024 * 1024

/** Containers often have little shared memory, and a page that runs out of it crashes. */
function lacksSharedMemory(): boolean {
  if (process.platform !== 'linux' || !existsSync('/dev/shm')) return false
  const { bavail, bsize } = statfsSync('/dev/shm')
  return bavail * bsize < ENOUGH_SHARED_MEMORY
}

type Route = 'proxy' | 'resolver'

/** How the browser gets from the pages' address to the host. */
const ROUTE_FLAGS: Readonly<Record<Route, (port: number) => readonly string[]>> = {
  proxy: (port) => [
    `--proxy-server=127.0.0.1:${port}`,
    '--proxy-bypass-list=<-loopback>',
    // The browser asks for the addresses of WebRTC relays past the proxy, and a page could hide a patient's name in a relay's name.
    '--host-resolver-rules=MAP * ~NOTFOUND,EXCLUDE 127.0.0.1',
  ],
  resolver: (port) => [`--host-resolver-rules=MAP ${PAGE_HOST}:80 127.0.0.1:${port},MAP * ~NOTFOUND`],
}

function flagsFor(profileFolder: string, route: readonly string[]): string[] {
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    ...route,
    // Keeps the browser from warning of some of these flags in every window.
    '--test-type',
    '--disable-background-networking',
    // Long work goes on in a window that is minimised or covered.
    '--disable-background-timer-throttling',
    '--disable-component-update',
    // A page that lets go of hundreds of megabytes can have them freed at once, for the window that needs them.
    '--js-flags=--expose-gc',
    '--disable-sync',
    // The user's settings are written after one second, not after five.
    '--enable-aggressive-domstorage-flushing',
    // Neither the proxy nor the pages' headers would keep a page from sending data out by WebRTC.
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    // With this feature switched on, the browser stores compiled scripts but does not find them again at the next start.
    '--disable-features=BackgroundResourceFetch',
    '--class=Orvelle',
    '--window-size=1280,800',
    ...graphicsFlags(profileFolder),
  ]
  if (lacksSharedMemory()) flags.push('--disable-dev-shm-usage')
  if (process.platform === 'linux' && process.getuid?.() === 0) {
    console.warn('Running as root: the browser cannot use its sandbox.')
    flags.push('--no-sandbox')
  }
  if (testSetting()) flags.push('--remote-debugging-port=0')
  if (testSetting() === 'headless') flags.push('--headless=new', '--screen-info={1600x1000}')
  return [...flags, `--app=${pageAddress('')}`]
}

async function spawnBrowser(program: string, profileFolder: string, flags: readonly string[]): Promise<BrowserProcess> {
  const [command, options] = snapOf(program) ? throughPipes(program, flags) : [program, flags]
  const child = spawn(command, options, {
    // On Linux the window shows the toolkit's own background until the first page is painted: no white flash in a dark room.
    env: { GTK_THEME: 'Adwaita:dark', ...process.env, ...crashReportSettings(profileFolder) },
    // A terminal that closes, or Ctrl+C in it, ends all programs that it has started at once. This one is ended by the host,
    // once the pages have handed over what is not saved. On Windows it would get a console window.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', process.env.ORVELLE_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  })
  child.on('error', () => {})
  if (child.pid === undefined) throw await startFailure('browserNotStarted', { program })
  const ended = new Promise<number | null>((resolve) => void child.once('exit', resolve)).then(async (code) => {
    await discardCrashReports(profileFolder)
    return code
  })
  const [, , , toBrowser, fromBrowser] = child.stdio
  return { devTools: connectDevTools(toBrowser as Writable, fromBrowser as Readable), ended, kill: () => void child.kill('SIGKILL') }
}

/** How long the browser of a program that was killed may take to leave the profile. */
const PROFILE_FREE_MS = 5000
/** How often the host checks what the browser shows, as long as it has not asked for the first page. */
const CHECK_INTERVAL_MS = 200
/** Where debugging is forbidden, or the disk is full, the browser may start all the same and never answer. */
const ANSWER_LIMIT_MS = 60_000

/** Ends a browser that does not answer in time, which makes the answer fail. */
async function inTime<T>({ kill }: BrowserProcess, answer: Promise<T>): Promise<T> {
  const limit = setTimeout(kill, ANSWER_LIMIT_MS)
  return answer.finally(() => clearTimeout(limit))
}

async function spawnAnswering(program: string, profileFolder: string, flags: readonly string[]): Promise<BrowserProcess> {
  for (const end = Date.now() + PROFILE_FREE_MS; ; await delay(200)) {
    const browser = await spawnBrowser(program, profileFolder, flags)
    const started = Date.now()
    // Where another browser still holds the profile, the new one leaves everything to it and ends.
    const isOurs = await inTime(browser, browser.devTools.send('Browser.getVersion')).then(() => true, () => false)
    if (isOurs) return browser
    await inTime(browser, browser.ended)
    if (Date.now() - started >= ANSWER_LIMIT_MS) throw await startFailure('browserRefused')
    if (Date.now() > end) throw await startFailure('browserEnded')
  }
}

/** How the browser reaches the host. */
type PageSource = {
  readonly port: number
  /** Settles when the browser asks for its first page. */
  readonly asked: Promise<void>
}

/** Whether the browser asks the host for its first page. Otherwise it shows an error. Fails where pages may not be debugged. */
async function reachesHost({ send }: DevTools, asked: Promise<void>): Promise<boolean> {
  const findPage = async () => (await send('Target.getTargets')).targetInfos.find(({ type }) => type === 'page')
  let page = await findPage()
  for (; !page; page = await findPage()) await delay(10)
  for (const { targetId } = page; ; await delay(10)) {
    const attached = await send('Target.attachToTarget', { targetId, flatten: true }).catch((error: Error) => error)
    if (attached instanceof Error) {
      if (await findPage()) throw attached
      // On macOS the browser does not end with its last window.
      await send('Browser.close')
      throw new BrowserEnded('The window has been closed')
    }
    const { sessionId } = attached
    const isAsked = await Promise.race([asked.then(() => true), delay(CHECK_INTERVAL_MS, false)])
    // Fails while the page changes from one document to the next.
    const shown = isAsked ? undefined : await send('Runtime.evaluate', { expression: 'location.protocol' }, sessionId).catch(() => undefined)
    // Not awaited, because the browser takes commands in order. Fails when the window has been closed meanwhile.
    void send('Target.detachFromTarget', { sessionId }).catch(() => {})
    if (isAsked) return true
    if (shown?.result.value === 'chrome-error:') return false
  }
}

export async function startBrowser(program: string, profileFolder: string, { port, asked }: PageSource): Promise<BrowserProcess> {
  // A run that was killed has left its reports of crashes behind.
  await discardCrashReports(profileFolder)
  await makeRoomForSettings(profileFolder)
  // A proxy that a company prescribes outranks the one named here. Then the browser is told to take the host for the pages' server.
  for (const route of ['proxy', 'resolver'] as const) {
    const browser = await spawnAnswering(program, profileFolder, flagsFor(profileFolder, ROUTE_FLAGS[route](port)))
    const isShown = await inTime(browser, reachesHost(browser.devTools, asked)).catch((error: Error) => error)
    if (isShown === true) {
      noteGraphics(browser.devTools, profileFolder)
      const flushLast = flushSettings(browser.devTools, profileFolder)
      return { ...browser, ended: browser.ended.then((code) => flushLast().then(() => code)) }
    }
    if (!(isShown instanceof BrowserEnded)) browser.kill()
    const code = await inTime(browser, browser.ended)
    // Code 0 means that the user has closed the window; with any other the browser has crashed.
    if (isShown instanceof BrowserEnded && code === 0) throw isShown
    if (isShown instanceof Error) break
  }
  throw await startFailure('browserRefused')
}
