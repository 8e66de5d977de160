/** Starts the installed browser as a window system of our own: no tabs, no first-run pages, no traffic of its own. */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import type { Readable, Writable } from 'node:stream'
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
  const flags = ['--enable-unsafe-swiftshader']
  if (noDevice) flags.push('--ignore-gpu-blocklist')
  if (noDevice && testSetting() === 'headless') flags.push('--use-angle=gl-egl')
  return flags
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
  if (process.platform === 'linux' && process.getuid?.() === 0) {
    console.warn('Running as root: the browser cannot use its sandbox.')
    flags.push('--no-sandbox', '--test-type')
  }
  if (testSetting()) flags.push('--remote-debugging-port=0', '--test-type')
  if (testSetting() === 'headless') flags.push('--headless=new', '--screen-info={1600x1000}')
  return [...flags, `--app=${BOOT_ADDRESS}`]
}

export function startBrowser(program: string, profileFolder: string, proxyPort: number): BrowserProcess {
  const child = spawn(program, flagsFor(profileFolder, proxyPort), {
    stdio: ['ignore', 'ignore', process.env.ORVELLE_BROWSER_LOG ? 'inherit' : 'ignore', 'pipe', 'pipe'],
  })
  const ended = new Promise<void>((resolve, reject) => {
    child.once('exit', () => resolve())
    child.once('error', (error) => reject(new Error(`The browser did not start: ${error.message}`)))
  })
  const [, , , toBrowser, fromBrowser] = child.stdio
  return { devTools: connectDevTools(toBrowser as Writable, fromBrowser as Readable), ended, kill: () => void child.kill() }
}
