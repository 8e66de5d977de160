/** The windows of the program, from the one with which the browser starts to the last. */
import type { DesktopWindow, WindowOptions } from '../../core/desktop.ts'
import { withinTime } from '../../core/time-limit.ts'
import { createWorkQueue } from '../../core/work-queue.ts'
import { pageAddress } from '../browser/page-address.ts'
import { adoptWindow, PAGE_EVENTS, type ChromiumWindow, type WindowTools } from './chromium-window.ts'
import type { Target } from './page-session.ts'
import { createWindowOpener, findAnsweringWindow } from './window-opener.ts'

type ChromiumWindows = {
  open(options: WindowOptions): Promise<ChromiumWindow>
  all(): ChromiumWindow[]
  /** The given window if it is open, else any other. */
  alive(preferred?: DesktopWindow): ChromiumWindow | undefined
  /** Call when the browser has ended, and all windows with it. */
  detachAll(): void
  /** Settles when the host has heard all that the pages of closed windows had said. */
  heardOut(): Promise<unknown>
}

/** How long the first page may take to answer before it has loaded. Browsers up to version 131 may answer only afterwards. */
const FIRST_ANSWER_MS = 1000

/** A page that answers only when it has loaded has got the scripts too late that connect it to the host. */
async function reloadUnconnected({ page, reload }: ChromiumWindow): Promise<void> {
  if ((await page.evaluate('typeof vexa')) === 'undefined') reload()
}

type WindowSteps = {
  /** Gives the first window what its page needs before it loads. */
  prepareFirst(window: ChromiumWindow): void
  /** Lets the first page load. */
  openHost(): void
  lastClosed(): void
  /**
   * Hears of a window that the system or another program has opened in this browser. It is closed again. One that a page opens by a click
   * with Ctrl comes here, too, but without its address, so that no page can have any address opened.
   */
  openedFromOutside(address: string): void
}

export function watchWindows(tools: WindowTools, { prepareFirst, openHost, lastClosed, openedFromOutside }: WindowSteps): ChromiumWindows {
  const { devTools, events } = tools
  const windows = new Map<string, ChromiumWindow>()
  const opener = createWindowOpener(devTools, (sessionId, address) => {
    const window = windows.get(sessionId)
    if (window) events.refusedNavigation(window, address)
  }, openedFromOutside)

  const adopt = (target: Target, options: WindowOptions) => {
    const window = adoptWindow(tools, target, options)
    windows.set(target.sessionId, window)
    return window
  }

  /** The window with which the browser started. Undefined when the user has closed it before the host could adopt it. */
  let first: Target | undefined
  devTools.on('Target.attachedToTarget', ({ sessionId, targetInfo: { targetId }, waitingForDebugger }) => {
    if (!waitingForDebugger) first = { sessionId, targetId }
  })
  const lastWords: Promise<void>[] = []
  function leave(sessionId: string, window: ChromiumWindow): void {
    windows.delete(sessionId)
    lastWords.push(window.detached())
  }
  devTools.on('Target.detachedFromTarget', ({ sessionId }) => {
    const window = windows.get(sessionId)
    if (!window) return
    leave(sessionId, window)
    if (windows.size === 0) lastClosed()
  })
  devTools.on('Target.targetCrashed', ({ targetId, status, errorCode }) => {
    [...windows.values()].find((window) => window.targetId === targetId)?.crashed(`${status}, ${errorCode}`)
  })
  for (const event of PAGE_EVENTS) devTools.on(event, (params, sessionId) => windows.get(sessionId)?.notice(event, params))

  /** Adopts the window with which the browser started. The host has kept its page waiting until now. */
  async function openFirst(options: WindowOptions): Promise<ChromiumWindow> {
    const window = first && adopt(first, options)
    if (window) prepareFirst(window)
    // The browser takes commands in order: once this one is answered, the page will get the scripts that it needs.
    const answer = window?.page.evaluate('').then(() => 'there' as const, () => 'gone' as const)
    const state = answer && (await withinTime(FIRST_ANSWER_MS, answer, 'silent'))
    if (!window || state === 'gone') {
      // The user has closed the window already. That ends the program, so the promise need never settle.
      lastClosed()
      return new Promise(() => {})
    }
    openHost()
    if (state === 'silent') void answer!.then(() => reloadUnconnected(window)).catch(() => {})
    return window
  }

  async function openFurther(options: WindowOptions): Promise<ChromiumWindow> {
    const all = [...windows.values()]
    // Crashed pages can open nothing, so one is reloaded when there are no others. The user has not done so himself, but has
    // started the program again.
    if (all.every(({ isCrashed }) => isCrashed)) all[0]?.reload()
    const from = all.length > 0 ? await findAnsweringWindow(all) : undefined
    if (!from || from.isClosed) throw new Error('No window is left to open another from')
    return opener.open(pageAddress(options.fragment), from, (target) => adopt(target, options))
  }

  let isFirst = true
  const inLine = createWorkQueue()

  return {
    async open(options) {
      const open = isFirst ? openFirst : openFurther
      isFirst = false
      const window = await inLine(() => open(options))
      void window.arrange().catch(() => {})
      return window
    },
    all: () => [...windows.values()],
    alive(preferred) {
      const all = [...windows.values()]
      return all.find((window) => window === preferred) ?? all[0]
    },
    detachAll() {
      for (const [sessionId, window] of windows) leave(sessionId, window)
    },
    heardOut: () => Promise.all(lastWords),
  }
}
