/** The desktop on an installed Chromium-based browser: its app windows are ours, its debugging pipe is the window system. */
import { readFile } from 'node:fs/promises'
import path from 'node:path'
import { startBrowser } from './browser-process.ts'
import { adoptWindow, type ChromiumWindow } from './chromium-window.ts'
import type { Desktop, DesktopWindow, WindowEvents, WindowOptions, WorkArea } from './desktop.ts'
import { showDialog } from './dialogs.ts'
import { openExternal } from './open-external.ts'
import { BOOT_ADDRESS, PAGE_ORIGIN, pageAddress } from './page-address.ts'
import { startPageOrigin } from './page-origin.ts'
import { createProcessFinder } from './page-process.ts'
import { readProcessMemory } from './process-memory.ts'
import { watchPower } from './power-notices.ts'
import type { DialogRequest } from './system-dialogs.ts'

export type DesktopOptions = {
  /** The browser's program file. */
  readonly browser: string
  /** Holds the browser's profile: page storage and caches. */
  readonly userData: string
  /** Holds the scripts that the host runs in pages; the folder "pages" lies beside it. */
  readonly programFolder: string
  /** "host:port" of outside servers that pages may reach. */
  readonly reachable: readonly string[]
}

const WATCH_INTERVAL_MS = 5000

type Expected = { readonly address: string; readonly options: WindowOptions; resolve(window: ChromiumWindow): void }

export async function startDesktop(options: DesktopOptions, events: WindowEvents): Promise<Desktop> {
  const windows = new Map<string, ChromiumWindow>()
  const gpuLost: (() => void)[] = []
  const allClosed: (() => void)[] = []
  const tellAllClosed = () => {
    for (const callback of allClosed.splice(0)) callback()
  }

  const [origin, connect, prompt] = await Promise.all([
    startPageOrigin({
      pagesFolder: path.join(options.programFolder, '../pages'),
      reachable: options.reachable,
      connected(secret, socket) {
        const window = [...windows.values()].find((candidate) => candidate.secret === secret)
        window?.connect(socket)
        return window !== undefined
      },
    }),
    readFile(path.join(options.programFolder, 'page.js'), 'utf8'),
    readFile(path.join(options.programFolder, 'page-prompt.js'), 'utf8'),
  ])
  const { devTools, ended, kill } = await startBrowser(options.browser, path.join(options.userData, 'browser'), origin.port)

  const findProcess = createProcessFinder(devTools)

  let expected: Expected | undefined
  /** Addresses that pages asked to open; the windows for them follow in the same order. */
  const opening: string[] = []
  let bootTarget: { readonly targetId: string; readonly sessionId: string } | undefined
  let bootArrived: () => void
  const booted = new Promise<void>((resolve) => (bootArrived = resolve))

  const aliveWindow = (preferred?: DesktopWindow) =>
    [...windows.values()].find((window) => window === preferred) ?? [...windows.values()].find((window) => !window.isClosed)

  const adopt = (target: { targetId: string; sessionId: string }, windowOptions: WindowOptions) => {
    const window = adoptWindow(devTools, target, { connect, prompt }, windowOptions, events, findProcess)
    windows.set(target.sessionId, window)
    return window
  }

  devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo, waitingForDebugger }) => {
    const target = { sessionId, targetId: targetInfo.targetId }
    if (!waitingForDebugger && !bootTarget) {
      bootTarget = target
      bootArrived()
      return
    }
    const address = opening.shift()
    if (expected && address === expected.address) {
      expected.resolve(adopt(target, expected.options))
      expected = undefined
    } else {
      void devTools.send('Target.closeTarget', { targetId: target.targetId })
    }
  })
  devTools.on('Target.detachedFromTarget', ({ sessionId }) => {
    const window = windows.get(sessionId)
    windows.delete(sessionId)
    window?.detached()
    if (window && windows.size === 0) tellAllClosed()
  })
  devTools.on('Page.windowOpen', ({ url }, sessionId) => {
    opening.push(url)
    const opener = windows.get(sessionId)
    if (opener && url !== expected?.address) events.refusedNavigation(opener, url)
  })
  for (const event of [
    'Page.loadEventFired', 'Page.javascriptDialogOpening', 'Fetch.requestPaused', 'Runtime.consoleAPICalled',
    'Runtime.exceptionThrown', 'Inspector.targetCrashed',
  ]) {
    devTools.on(event, (params, sessionId) => windows.get(sessionId)?.notice(event, params))
  }

  let gpuProcess: number | undefined
  async function watchGpu(): Promise<void> {
    const { processInfo } = await devTools.send('SystemInfo.getProcessInfo')
    const now = processInfo.find((process: { type: string }) => process.type === 'GPU')?.id
    if (gpuProcess !== undefined && now !== gpuProcess) for (const callback of gpuLost) callback()
    gpuProcess = now
  }
  const watch = setInterval(() => {
    for (const window of windows.values()) window.checkResponding()
    void watchGpu().catch(() => {})
  }, WATCH_INTERVAL_MS)
  watch.unref()

  async function quit(): Promise<void> {
    devTools.send('Browser.close').catch(() => {})
    const timer = setTimeout(kill, 3000)
    await ended
    clearTimeout(timer)
  }

  void ended.then(() => {
    clearInterval(watch)
    origin.close()
    for (const window of windows.values()) window.detached()
    windows.clear()
    tellAllClosed()
  })

  await devTools.send('Target.setAutoAttach', { autoAttach: true, waitForDebuggerOnStart: true, flatten: true, filter: [{ type: 'page' }] })
  await devTools.send('Storage.setCookies', {
    cookies: [{ ...origin.cookie, url: PAGE_ORIGIN, httpOnly: true, sameSite: 'Strict' }],
  })
  // Most of what needs a permission is refused by the pages' own headers; this has no header.
  await devTools.send('Browser.setPermission', { permission: { name: 'notifications' }, setting: 'denied', origin: PAGE_ORIGIN })
  await booted

  /** The first window is the one that the browser started with. */
  async function openFirstWindow(windowOptions: WindowOptions): Promise<ChromiumWindow> {
    const window = adopt(bootTarget!, windowOptions)
    // A page that is left before it has finished loading would miss the script that connects it.
    const loaded = `document.readyState === 'complete' && location.href`
    while ((await window.evaluate(loaded).catch(() => 'between two documents')) !== BOOT_ADDRESS) {
      await new Promise((resolve) => setTimeout(resolve, 10))
    }
    void window.navigate(pageAddress(windowOptions.fragment))
    return window
  }

  let lastOpened: Promise<unknown> = Promise.resolve()
  async function openFurtherWindow(windowOptions: WindowOptions): Promise<ChromiumWindow> {
    const opener = aliveWindow()
    if (!opener) throw new Error('No window is left to open another from')
    const address = pageAddress(windowOptions.fragment)
    return new Promise((resolve, reject) => {
      expected = { address, options: windowOptions, resolve }
      opener.evaluate(`void open('${address}', '_blank', 'popup,noopener')`).catch(reject)
    })
  }

  const pick = async (owner: DesktopWindow | undefined, request: DialogRequest) =>
    (await showDialog(aliveWindow(owner), request)) as string | undefined

  return {
    async openWindow(windowOptions) {
      // One at a time: the browser does not say which request a new window answers.
      const opened = lastOpened.then(() => (windows.size === 0 ? openFirstWindow(windowOptions) : openFurtherWindow(windowOptions)))
      lastOpened = opened.catch(() => {})
      const window = await opened
      void window.place(windowOptions).catch(() => {})
      return window
    },
    async workArea(near) {
      const window = aliveWindow(near)
      if (!window) throw new Error('No window is open')
      return (await window.evaluate('({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })')) as WorkArea
    },
    pickFolder: (owner, dialog) => pick(owner, { ask: 'folder', ...dialog }),
    pickFile: (owner, dialog) => pick(owner, { ask: 'file', ...dialog }),
    pickSaveFile: (owner, dialog) => pick(owner, { ask: 'save', ...dialog }),
    async showMessage(owner, box) {
      return (await showDialog(aliveWindow(owner), { ask: 'message', ...box })) as number
    },
    async writeImageToClipboard(owner, png) {
      const window = aliveWindow(owner)
      if (!window) return false
      // The browser's own clipboard works on every system, and only for the window in front.
      await devTools.send('Target.activateTarget', { targetId: window.targetId })
      const image = `data:image/png;base64,${Buffer.from(png).toString('base64')}`
      await window.evaluate(`fetch('${image}').then((image) => image.blob())
        .then((blob) => navigator.clipboard.write([new ClipboardItem({ 'image/png': blob })]))`)
      return true
    },
    openExternal,
    async processMemory() {
      const { processInfo } = await devTools.send('SystemInfo.getProcessInfo')
      return readProcessMemory(processInfo.map((process: { id: number }) => process.id))
    },
    onGpuLost: (callback) => void gpuLost.push(callback),
    onPower: watchPower,
    onAllClosed: (callback) => void allClosed.push(callback),
    quit,
  }
}
