/** What the browser is started with: as a window system of our own, without tabs, first-run pages or traffic of its own. */
import { existsSync, statfsSync } from 'node:fs'
import { crashReportSettings } from './crash-reports.ts'
import { graphicsFlags } from './graphics.ts'
import { FIRST_ADDRESS } from './page-address.ts'
import { routeFlags, type Route } from './route.ts'
import { testScreen, testSetting, testsWithFewProcesses } from './test-setting.ts'

const ENOUGH_SHARED_MEMORY = 512 * 1024 * 1024

/** Containers often have little shared memory, and a page that runs out of it crashes. */
function lacksSharedMemory(): boolean {
  if (process.platform !== 'linux' || !existsSync('/dev/shm')) return false
  const { bavail, bsize } = statfsSync('/dev/shm')
  return bavail * bsize < ENOUGH_SHARED_MEMORY
}

/** The browser hears only the last such list. */
const SWITCHED_OFF = [
  // With this feature the browser stores compiled scripts but does not find them again at the next start.
  'BackgroundResourceFetch',
  // On Windows, a window that counts as covered stays blank after the screen was locked or the remote desktop left.
  'CalculateNativeWinOcclusion',
  // The browser listens for television sets, and macOS asks the user whether it may.
  'MediaRouter',
  // Edge takes a drag with the right button for a gesture of its own, which draws a line, goes back or closes the window.
  'msEdgeMouseGestureDefaultEnabled',
  'msEdgeMouseGestureSupported',
  // Edge would sign in with the user's account and fetch his extensions and settings.
  'msForceBrowserSignIn',
  // On Windows, connections that follow each other quickly may fail with it.
  'TcpPortRandomizationWin',
]

export function browserFlags(profileFolder: string, route: Route, port: number): string[] {
  const switchedOff = testsWithFewProcesses() ? [...SWITCHED_OFF, 'SpareRendererForSitePerProcess'] : SWITCHED_OFF
  const flags = [
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    '--no-first-run',
    '--no-default-browser-check',
    ...routeFlags(route, port),
    // Keeps the browser from warning of some of these flags in every window.
    '--test-type',
    // Or it covers the images with boxes about a profile of a newer version, or a disk that is full.
    '--noerrdialogs',
    // An extension that is installed for all users could read patients' names and show its own pages.
    '--disable-extensions',
    // The browser has no passwords to keep here. Where the system's keyring is locked, it would wait for the user to unlock it.
    '--password-store=basic',
    '--use-mock-keychain',
    // As administrator, or started by a program that it does not know, the browser starts itself anew, and the pipe is lost.
    '--do-not-de-elevate',
    '--edge-skip-compat-layer-relaunch',
    '--disable-background-networking',
    // Long work goes on in a window that is minimised or covered.
    '--disable-background-timer-throttling',
    '--disable-component-update',
    // A page that lets go of hundreds of megabytes can have them freed at once, for the window that needs them.
    '--js-flags=--expose-gc',
    '--disable-sync',
    // Neither the proxy nor the pages' headers would keep a page from sending data out by WebRTC.
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    `--disable-features=${switchedOff.join()}`,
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
  if (testsWithFewProcesses()) flags.push('--enable-features=NetworkServiceInProcess2', '--process-per-site')
  if (testSetting() === 'headless') flags.push('--headless=new', `--screen-info={${testScreen()}}`)
  return [...flags, `--app=${FIRST_ADDRESS}`]
}

export function browserEnvironment(profileFolder: string): NodeJS.ProcessEnv {
  // On Linux the window shows the toolkit's own background until the first page is painted: no white flash in a dark room.
  const env: NodeJS.ProcessEnv = { GTK_THEME: 'Adwaita:dark', ...process.env, ...crashReportSettings(profileFolder) }
  // Windows passes on here how the host itself was started. The browser would start itself anew because of it.
  delete env.__COMPAT_LAYER
  // With a locale that knows ASCII alone, the browser finds no folder whose name has other letters.
  if (process.platform === 'linux' && !/utf-?8/i.test(env.LC_ALL || env.LC_CTYPE || env.LANG || '')) env.LC_ALL = 'C.UTF-8'
  return env
}
