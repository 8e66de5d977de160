/** Start-up of the host, in order. */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { openPathFrom } from './open-path.ts'
import { startDesktop } from './platform/chromium-desktop.ts'
import type { Desktop, DesktopWindow } from './platform/desktop.ts'
import { findBrowser } from './platform/find-browser.ts'
import { registerLocaleRequests } from './shell/host-texts.ts'
import { grantPath } from './shell/path-grants.ts'
import { answerRequest, handle } from './shell/requests.ts'
import { registerSourceRequests } from './shell/source-requests.ts'
import { registerSystemRequests } from './shell/system-requests.ts'
import { setUserDataFolder } from './shell/user-data-folder.ts'
import { mainWindowClosed, registerMainWindow, windowIdForRequest } from './shell/window-registry.ts'
import { registerUpdateRequests } from './update/update-requests.ts'

const userData = process.env.ORVELLE_USER_DATA ?? path.join(homedir(), '.orvelle')
mkdirSync(userData, { recursive: true })
setUserDataFolder(userData)

const here = import.meta.dirname
const browser = findBrowser()
if (!browser) throw new Error('No browser')

const desktop: Desktop = await startDesktop(
  {
    browser,
    userData,
    programFolder: here,
    reachable: [],
  },
  {
    ready: () => {},
    request: async (window, channel, args) => answerRequest(window, windowIdForRequest(window.id, channel), channel, args),
    mayClose: () => true,
    closed: (window: DesktopWindow) => mainWindowClosed(window.id),
    crashed: () => {},
    hung: () => {},
    responsive: () => {},
    console: (_window, level, text) => console[level](`[renderer] ${text}`),
    refusedNavigation: () => {},
  },
)
desktop.onAllClosed(() => process.exit())
registerLocaleRequests()
registerSystemRequests(desktop)
registerSourceRequests(desktop, async () => [])
registerUpdateRequests({ quitForUpdate: () => desktop.quit() })
let pending = openPathFrom(process.argv.slice(2))
if (pending) await grantPath(pending)
handle('shell:takePendingOpen', () => {
  const path = pending ?? undefined
  pending = null
  return path
})
registerMainWindow(await desktop.openWindow({ fragment: '', width: 1280, height: 800, minWidth: 960, minHeight: 640, maximised: true }))
