/** The desktop on an installed Chromium-based browser: its app windows are ours, its debugging pipe is the window system. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Desktop, DesktopWindow, FileDialog, WindowEvents } from '../core/desktop.ts'
import type { BrowserProcess } from './browser/browser-process.ts'
import type { DevTools } from './browser/devtools-pipe.ts'
import { PAGE_ORIGIN } from './browser/page-address.ts'
import { showDialog } from './dialogs.ts'
import { keepSettings } from './kept-settings.ts'
import { watchWindows } from './pages/chromium-windows.ts'
import type { PageOrigin } from './pages/page-origin.ts'
import { createProcessFinder } from './pages/page-process.ts'
import { workAreaOf } from './pages/window-bounds.ts'
import { openExternal, passOnToBrowser } from './system/open-external.ts'
import { watchPower } from './system/power-notices.ts'
import { readProcessMemory } from './system/process-memory.ts'
import type { DialogRequest } from './system/system-dialogs.ts'

export type DesktopStart = {
  readonly userData: string
  readonly browser: Promise<BrowserProcess>
  readonly origin: PageOrigin
  /** Holds the scripts that the host runs in pages. */
  readonly programFolder: string
}

const WATCH_INTERVAL_MS = 5000
const QUIT_LIMIT_MS = 3000
/** A click in the Dock brings the windows to the front just before the empty one comes. One that had the focus for longer was in use. */
const TO_FRONT_MS = 1000
/** A desktop may refuse to bring a window to the front. */
const RAISE_LIMIT_MS = 1000

type BrowserProcessInfo = { readonly id: number; readonly type: string }

async function listProcesses(devTools: DevTools): Promise<readonly BrowserProcessInfo[]> {
  return (await devTools.send('SystemInfo.getProcessInfo')).processInfo
}

async function prepareSession(devTools: DevTools): Promise<void> {
  await Promise.all([
    // The pages' headers refuse everything else for which a browser asks the user; notifications cannot be refused there.
    devTools.send('Browser.setPermission', { permission: { name: 'notifications' }, setting: 'denied', origin: PAGE_ORIGIN }),
    // The host saves all files, where the user wants them.
    devTools.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    // Only so does the browser tell why a page has crashed.
    devTools.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
    devTools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] }),
  ])
}

export async function startDesktop({ userData, browser, origin, programFolder }: DesktopStart, events: WindowEvents): Promise<Desktop> {
  const gpuLost: (() => void)[] = []
  const allClosed: (() => void)[] = []
  const tellAllClosed = () => {
    for (const callback of allClosed.splice(0)) callback()
  }

  const readScript = (name: string) => readFile(path.join(programFolder, name), 'utf8')
  const [connectScript, promptScript] = await Promise.all([readScript('page-connect.js'), readScript('page-prompt.js')])
  const { program, devTools, ended, kill } = await browser
  const openHost = () =>
    origin.open((secret, socket, isAgain) => {
      const window = windows.all().find((candidate) => candidate.secret === secret)
      window?.connect(socket, isAgain)
      return window !== undefined
    })
  const findProcess = createProcessFinder(devTools)
  const settings = await keepSettings(devTools, userData)
  const tools = { devTools, events, connectScript, promptScript, findProcess, takeSettings: settings.takeFrom }
  const openedFromOutside = (address: string) => {
    // macOS hands links from other programs to this browser, too, and has it open an empty window when the user clicks the browser's icon
    // in the Dock. Who was in this program already means his own browser, which no click can start while this one runs.
    if (process.platform !== 'darwin') return
    const wantsBrowser = address.includes('://newtab') && windows.all().some(({ focusedMs }) => focusedMs > TO_FRONT_MS)
    if (wantsBrowser || /^(https?|file):/.test(address)) passOnToBrowser(program, address)
    else windows.alive()?.focus()
  }
  const windows = watchWindows(tools, { prepareFirst: settings.putInto, openHost, lastClosed: tellAllClosed, openedFromOutside })
  await prepareSession(devTools)

  let gpuProcess: number | undefined
  /** The browser replaces a lost graphics process without reporting it; only its process id changes. */
  async function checkGraphics(): Promise<void> {
    const now = (await listProcesses(devTools)).find(({ type }) => type === 'GPU')?.id
    if (gpuProcess !== undefined && now !== gpuProcess) for (const callback of gpuLost) callback()
    gpuProcess = now
  }
  const watch = setInterval(() => {
    for (const window of windows.all()) window.checkResponding()
    void checkGraphics().catch(() => {})
  }, WATCH_INTERVAL_MS)

  void ended.then(() => {
    clearInterval(watch)
    origin.close()
    windows.detachAll()
    tellAllClosed()
  })

  const show = (owner: DesktopWindow | undefined, request: DialogRequest, ending?: AbortController) =>
    showDialog(owner, windows.alive(owner)?.page, request, ending)
  const pick = async (owner: DesktopWindow | undefined, request: DialogRequest, ending?: AbortController) =>
    (await show(owner, request, ending)) as string | undefined
  /** The questions where to save that are open. */
  const saveQuestions = new Set<FileDialog>()

  return {
    openWindow: windows.open,
    async workArea(near) {
      const window = windows.alive(near)
      if (!window) throw new Error('No window is open')
      return workAreaOf(window.page)
    },
    pickFolder: (owner, dialog) => pick(owner, { ask: 'folder', ...dialog }),
    pickFile: (owner, dialog) => pick(owner, { ask: 'file', ...dialog }),
    async pickSaveFile(owner, dialog, ending) {
      // A film takes long. If the user is in another program by then, a new dialog on Wayland would take the keys that he types there.
      // Everywhere it would take those with which he names the film of another window.
      while ((process.env.WAYLAND_DISPLAY || saveQuestions.size > 0) && !windows.all().some(({ isFocused }) => isFocused)) {
        if (ending?.signal.aborted) return undefined
        await delay(100)
      }
      // In front of another window of this program, which may show another patient, the film would get that one's name.
      if (owner && !owner.isFocused && windows.all().some(({ isFocused }) => isFocused)) {
        owner.focus()
        for (const end = Date.now() + RAISE_LIMIT_MS; !owner.isFocused && Date.now() < end; ) await delay(20)
      }
      saveQuestions.add(dialog)
      try {
        return await pick(owner, { ask: 'save', ...dialog }, ending)
      } finally {
        // The desktop gives the keys back to the window a little later.
        setTimeout(() => saveQuestions.delete(dialog), RAISE_LIMIT_MS).unref()
      }
    },
    showMessage: async (owner, box, ending) => (await show(owner, { ask: 'message', ...box }, ending)) as number,
    async writeImageToClipboard(owner, png) {
      const window = windows.alive(owner)
      if (!window) throw new Error('No window is open')
      // The browser's own clipboard works on every system, but only for a page with the focus. The user may be in another program by now
      // and shall stay there, so the page is told that it has the focus.
      await window.page.send('Emulation.setFocusEmulationEnabled', { enabled: true })
      const image = `data:image/png;base64,${Buffer.from(png).toString('base64')}`
      const isWritten = await window.page.evaluate(`fetch('${image}').then((image) => image.blob())
        .then((blob) => navigator.clipboard.write([new ClipboardItem({ 'image/png': blob })]))
        .then(() => true, (error) => error.name !== 'DataError' && Promise.reject(error))`)
        .finally(() => window.page.tell('Emulation.setFocusEmulationEnabled', { enabled: false }))
      return isWritten === true
    },
    openExternal,
    processMemory: async () => readProcessMemory((await listProcesses(devTools)).map(({ id }) => id)),
    onGpuLost: (callback) => void gpuLost.push(callback),
    onPower: watchPower,
    onAllClosed: (callback) => void allClosed.push(callback),
    async quit() {
      await windows.heardOut()
      devTools.send('Browser.close').catch(() => {})
      const timer = setTimeout(kill, QUIT_LIMIT_MS)
      const code = await ended
      clearTimeout(timer)
      await settings.saved()
      return code === 0
    },
  }
}
