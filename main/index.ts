/** Start-up of the host, in order. */
import { mkdirSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import { startDesktop } from './platform/chromium-desktop.ts'
import type { Desktop, DesktopWindow } from './platform/desktop.ts'
import { findBrowser } from './platform/find-browser.ts'
import { answerRequest } from './shell/requests.ts'
import { setUserDataFolder } from './shell/user-data-folder.ts'
import { mainWindowClosed, registerMainWindow, windowIdForRequest } from './shell/window-registry.ts'

const userData = process.env.ORVELLE_USER_DATA ?? path.join(homedir(), '.orvelle')
mkdirSync(userData, { recursive: true })
setUserDataFolder(userData)

const here = import.meta.dirname
const browser = findBrowser()
if (!browser) throw new Error('No browser')

const desktop: Desktop = await startDesktop(
  {
    browser,
    profileFolder: path.join(userData, 'browser'),
    pagesFolder: path.join(here, '../pages'),
    pageScriptFile: path.join(here, 'page.js'),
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
registerMainWindow(await desktop.openWindow({ fragment: '', width: 1280, height: 800, minWidth: 960, minHeight: 640, maximised: true }))
