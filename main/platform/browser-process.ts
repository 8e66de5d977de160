/** Starts the installed browser as a window system of our own: no tabs, no first-run pages, no traffic of its own. */
import { spawn } from 'node:child_process'
import { existsSync, statfsSync } from 'node:fs'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as delay } from 'node:timers/promises'
import { connectDevTools, type DevTools } from './devtools-pipe.ts'
import { BOOT_ADDRESS } from './page-address.ts'
import { testSetting } from './test-setting.ts'

export type BrowserProcess = {
  readonly devTools: DevTools
  /** Settles when the process has ended, for whatever reason. */
  readonly ended: Promise<void>
  kill(): void
}

function graphicsFlags(): string[] {
  // Without any graphics device only software drivers are left, and the faster of them is on the browser's blocklist.
  const noDevice = process.platform === 'linux' && !existsSync('/dev/dri')
  // After a crash of the graphics process a page would get no new graphics contexts, as if it were to blame.
  const flags = ['--enable-unsafe-swiftshader', '--disable-domain-blocking-for-3d-apis']
  // Smoothed edges, which images have none of, quadruple the work that is left to the processor.
  if (noDevice) flags.push('--ignore-gpu-blocklist', '--webgl-antialiasing-mode=none')
  // After three crashes of the graphics process the browser would fall back to the processor; here it is there already,
  // and would give up drawing.
  if (noDevice) flags.push('--disable-gpu-process-crash-limit')
  if (noDevice && testSetting() === 'headless') flags.push('--use-angle=gl-egl')
  return flags
}

const ENOUGH_SHARED_MEMORY = 512 * 1024 * 1024

/** Containers have little of what the browser's processes share, and a page that runs out of it dies. */
function lacksSharedMemory(): boolean {
  if (process.platform !== 'linux' || !existsSync('/dev/shm')) return false
  const { bavail, bsize } = statfsSync('/dev/shm')
  return bavail * bsize < ENOUGH_SHARED_MEMORY
}

function flagsFor(profileFolder: string, proxyPort: number): string[] {
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    `--proxy-server=127.0.0.1:${proxyPort}`,
    '--proxy-bypass-list=<-loopback>',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--class=Orvelle',
    '--window-size=1280,800',
    ...graphicsFlags(),
  ]
  if (lacksSharedMemory()) flags.push('--disable-dev-shm-usage')
  if (process.platform === 'linux' && process.getuid?.() === 0) {
    console.warn('Running as root: the browser cannot use its sandbox.')
    flags.push('--no-sandbox', '--test-type')
  }
  if (testSetting()) flags.push('--remote-debugging-port=0', '--test-type')
  if (testSetting() === 'headless') flags.push('--headless=new', '--screen-info={1600x1000}')
  return [...flags, `--app=${BOOT_ADDRESS}`]
}

function spawnBrowser(program: string, flags: readonly string[]): BrowserProcess {
  const child = spawn(program, flags, {
    // On Linux the window shows the toolkit's own background until the first page is painted: no white flash in a dark room.
    env: { GTK_THEME: 'Adwaita:dark', ...process.env },
    stdio: ['ignore', 'ignore', process.env.ORVELLE_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((resolve) => {
    child.once('exit', () => resolve())
    child.once('error', (error) => {
      console.error(`The browser cannot be started: ${error.message}`)
      resolve()
    })
  })
  const [, , , toBrowser, fromBrowser] = child.stdio
  return { devTools: connectDevTools(toBrowser as Writable, fromBrowser as Readable), ended, kill: () => void child.kill() }
}

/** How long the browser of a program that was killed may take to leave the profile. */
const PROFILE_FREE_MS = 5000

export async function startBrowser(program: string, profileFolder: string, proxyPort: number): Promise<BrowserProcess> {
  const flags = flagsFor(profileFolder, proxyPort)
  for (const end = Date.now() + PROFILE_FREE_MS; ; await delay(200)) {
    const browser = spawnBrowser(program, flags)
    // Where another browser still holds the profile, the new one leaves everything to it and ends.
    const isOurs = await browser.devTools.send('Browser.getVersion').then(() => true, () => false)
    if (isOurs) return browser
    if (Date.now() > end) throw new Error('The browser ended at once. Set ORVELLE_BROWSER_LOG=1 to see what it says.')
  }
}
