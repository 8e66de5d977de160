/** Which windows there are, and how the browser is brought to open one of ours and no other. */
import type { DesktopWindow, WindowOptions } from '../../core/desktop.ts'
import { withinTime } from '../../core/time-limit.ts'
import { createWorkQueue } from '../../core/work-queue.ts'
import { pageAddress } from '../browser/page-address.ts'
import { adoptWindow, PAGE_EVENTS, type ChromiumWindow, type WindowTools } from './chromium-window.ts'
import type { Target } from './page-session.ts'

/** Nothing that a page does takes as long. */
const HUNG_MS = 5000

type ChromiumWindows = {
  open(options: WindowOptions): Promise<ChromiumWindow>
  all(): ChromiumWindow[]
  /** The given window, else any other; for what a page has to do that no particular page is needed for. */
  alive(preferred?: DesktopWindow): ChromiumWindow | undefined
  /** The browser has ended, and all windows with it. */
  detachAll(): void
}

export function watchWindows(tools: WindowTools, openHost: () => void, lastClosed: () => void): ChromiumWindows {
  const { devTools, events } = tools
  const windows = new Map<string, ChromiumWindow>()
  let expected: { readonly address: string; adopt(target: Target): void } | undefined
  /** Addresses that pages asked to open; the windows for them follow in the same order. */
  const opening: string[] = []

  const adopt = (target: Target, options: WindowOptions) => {
    const window = adoptWindow(tools, target, options)
    windows.set(target.sessionId, window)
    return window
  }

  /** Known before any window is asked for, unless the user has closed it by then. */
  let first: Target | undefined
  devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId }, waitingForDebugger }) => {
    if (!waitingForDebugger) {
      first = { sessionId, targetId }
      return
    }
    const address = opening.shift()
    if (expected && address === expected.address) expected.adopt({ sessionId, targetId })
    else void devTools.send('Target.closeTarget', { targetId })
  })
  devTools.on('Target.detachedFromTarget', ({ sessionId }) => {
    const window = windows.get(sessionId)
    windows.delete(sessionId)
    window?.detached()
    if (window && windows.size === 0) lastClosed()
  })
  devTools.on('Page.windowOpen', ({ url }, sessionId) => {
    opening.push(url)
    const opener = windows.get(sessionId)
    if (opener && url !== expected?.address) events.refusedNavigation(opener, url)
  })
  for (const event of PAGE_EVENTS) devTools.on(event, (params, sessionId) => windows.get(sessionId)?.notice(event, params))

  const alive = (preferred?: DesktopWindow) => {
    const all = [...windows.values()]
    return all.find((window) => window === preferred) ?? all[0]
  }

  /** The browser started with this one, whose page waits until the host is open. */
  async function openFirst(options: WindowOptions): Promise<ChromiumWindow> {
    const window = first && adopt(first, options)
    // Answered after all that the window has been told before: only now will the page have the script that connects it.
    const isThere = await window?.page.evaluate('').then(() => true, () => false)
    if (!window || !isThere) {
      // The user has closed it already, which ends the program; nobody is left to wait for it.
      lastClosed()
      return new Promise(() => {})
    }
    openHost()
    return window
  }

  /** A page that is caught in an endless loop opens nothing, and where no other can, the loop has to end. */
  async function answeringWindow(all: readonly ChromiumWindow[]): Promise<ChromiumWindow | undefined> {
    const arrived = all.map((window) => window.arrived.then(() => window))
    const first = await Promise.race(arrived)
    const answering = Promise.any(arrived.map(async (window) => (await window).page.evaluate('').then(() => window)))
    if (await withinTime(HUNG_MS, answering.then(() => false, () => false), true)) first.page.tell('Runtime.terminateExecution')
    return answering.catch(() => undefined)
  }

  /** Only a window that a page opens is without tabs and address bar. */
  async function openFurther(options: WindowOptions): Promise<ChromiumWindow> {
    const address = pageAddress(options.fragment)
    const all = [...windows.values()]
    // What an empty page opens comes without the cookie, and a crashed one opens nothing. Who starts the program again need
    // not have brought that back.
    if (all.every(({ isCrashed }) => isCrashed)) all[0]?.reload()
    const opener = all.length > 0 ? await answeringWindow(all) : undefined
    return new Promise((resolve, reject) => {
      expected = {
        address,
        adopt(target) {
          expected = undefined
          resolve(adopt(target, options))
        },
      }
      if (!opener || opener.isClosed) return reject(new Error('No window is left to open another from'))
      opener.page.evaluate(`void open('${address}', '_blank', 'popup,noopener')`).catch(reject)
    })
  }

  let isFirst = true
  /** The browser does not say which request a new window answers. */
  const inLine = createWorkQueue()

  return {
    async open(options) {
      const open = isFirst ? openFirst : openFurther
      isFirst = false
      const window = await inLine(() => open(options))
      void window.place(options).catch(() => {})
      return window
    },
    all: () => [...windows.values()],
    alive,
    detachAll() {
      for (const window of windows.values()) window.detached()
      windows.clear()
    },
  }
}
