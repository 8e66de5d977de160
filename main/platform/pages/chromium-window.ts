/** One application window of the browser, and what its page may do with it. */
import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { ToHost } from '#bridge/wire.ts'
import type { DesktopWindow, WindowEvents, WindowOptions } from '../../core/desktop.ts'
import { withinTime } from '../../core/time-limit.ts'
import type { DevTools, EventParams } from '../browser/devtools-pipe.ts'
import { isApplicationPage } from '../browser/page-address.ts'
import { createHangWatch } from './hang-watch.ts'
import { acceptPage, type PageConnection } from './page-connection.ts'
import { answerPage } from './page-requests.ts'
import { createPageSession, type PageSession, type Target } from './page-session.ts'
import { createWindowBounds } from './window-bounds.ts'

const CONSOLE_LEVELS: Readonly<Record<string, 'log' | 'warn' | 'error'>> = { warning: 'warn', error: 'error', assert: 'error' }

/** The browser's events that a window has to hear of its page. */
export const PAGE_EVENTS = [
  'Page.frameStartedNavigating', 'Page.frameNavigated', 'Page.loadEventFired', 'Page.javascriptDialogOpening', 'Fetch.requestPaused',
  'Runtime.consoleAPICalled', 'Runtime.exceptionThrown',
] as const
type PageEvent = (typeof PAGE_EVENTS)[number]
type PageListeners = { readonly [E in PageEvent]: (params: EventParams<E>) => void }

export type ChromiumWindow = DesktopWindow & {
  /** What the browser calls the window. */
  readonly targetId: string
  readonly page: PageSession
  /** A page that connects with this secret belongs to this window. */
  readonly secret: string
  /** Settles when the page has connected, or the window has closed. Until then the window shows an empty page or a crashed one, or is closing. */
  readonly arrived: Promise<void>
  /** For how many milliseconds the user has been in this window. */
  readonly focusedMs: number
  /** `isAgain` when the page has been connected before, and the browser has cut that connection. */
  connect(socket: WebSocket, isAgain: boolean): void
  /** Gives the window the size and position that it opens with. */
  arrange(): Promise<void>
  /** Takes an event of the page's debugging session. */
  notice<E extends PageEvent>(event: E, params: EventParams<E>): void
  /** The browser reports that the process of the page has ended, and why. */
  crashed(reason: string): void
  /** The browser reports that the window is gone. Settles when the host has heard all that the page had said before. */
  detached(): Promise<void>
  /** Call at intervals: reports a page that has stopped answering, or answers again. */
  checkResponding(): void
}

export type WindowTools = {
  readonly devTools: DevTools
  readonly events: WindowEvents
  /** Connects a page, before the page's own scripts run. */
  readonly connectScript: string
  /** Shows the host's questions in a page. */
  readonly promptScript: string
  findProcess(sessionId: string): Promise<number | undefined>
  /** Settles when the host has what the page has stored, or when the page has gone. */
  takeSettings(page: PageSession): Promise<void>
}

/** How long a page may take to hand over its settings before it is closed, and its last words after that. */
const LAST_WORDS_MS = 2000

/** The browser shows a page of its own when a load fails, whose scripts can tell the reason. */
const LOAD_FAILURE = '`${loadTimeDataRaw.errorCode}, ${loadTimeDataRaw.heading?.msg}`'

let lastWindowId = 0

export function adoptWindow(tools: WindowTools, target: Target, options: WindowOptions): ChromiumWindow {
  const { devTools, events } = tools
  const { targetId, sessionId } = target
  const page = createPageSession(devTools, target, tools.promptScript)
  const secret = randomBytes(24).toString('hex')

  let arrive: () => void
  const nextArrival = () => new Promise<void>((resolve) => (arrive = resolve))
  let arrived = nextArrival()
  let connection: PageConnection | undefined
  let isClosed = false
  let focusedAt: number | undefined
  let isCrashed = false
  let unreachable: string | undefined
  let leavesOnPurpose = false
  let isReloading = false
  const bounds = createWindowBounds(devTools, target, page, options)
  const checkForHang = createHangWatch(page, () => events.hung(window), () => void (isClosed || events.responsive(window)))

  function receive(from: PageConnection, message: ToHost): void {
    switch (message.kind) {
      case 'request':
      case 'droppedFiles':
        answerPage(from, message, window, page, events)
        break
      case 'loaded':
        events.ready(window)
        break
      case 'focus':
        focusedAt = message.focused ? (focusedAt ?? performance.now()) : undefined
        break
      case 'resized':
        bounds.resized()
    }
  }

  async function tellFailedLoad(address: string): Promise<void> {
    const reason = await page.evaluate(LOAD_FAILURE).catch(() => 'for an unknown reason')
    events.loadFailed(window, `${String(reason)}, ${address}`)
  }

  const listeners: PageListeners = {
    'Page.frameStartedNavigating'({ navigationType }) {
      isReloading = navigationType.startsWith('reload')
    },
    'Page.frameNavigated'({ frame }) {
      isReloading = false
      if (frame.parentId) return
      unreachable = frame.unreachableUrl
      if (unreachable) connection = undefined
    },
    'Page.loadEventFired'() {
      isCrashed = leavesOnPurpose = false
      // Also reports what the page has written to its console before. It comes no earlier because from then on the browser
      // reads a script a second time for each error object that it makes, which would delay the first paint.
      page.tell('Runtime.enable')
      if (unreachable) void tellFailedLoad(unreachable)
      // The browser closes a page without `beforeunload`, and so without asking the host, until the page has had a gesture
      // of the user; `userGesture` counts as one.
      page.tell('Runtime.evaluate', { expression: '', userGesture: true })
    },
    'Page.javascriptDialogOpening'({ type }) {
      // `beforeunload` asks whether the window may close. Pages use no other dialogs of the browser. It also comes when the user
      // reloads the page by the menu of the title bar, which no application does.
      const accept = type === 'beforeunload' && (leavesOnPurpose || (!isReloading && events.mayClose(window)))
      isReloading = false
      const answer = () => page.send('Page.handleJavaScriptDialog', { accept }).catch(() => {})
      // To ask its question the browser brings a minimised window back and darkens it. Answered before, it would stay dark.
      if (accept) void answer()
      // The page now asks the user. The browser has meanwhile put the one of its windows that was in front back there.
      else void bounds.shown().then(answer, answer).then(window.focus)
    },
    'Fetch.requestPaused'({ requestId, request: { url } }) {
      if (isApplicationPage(url)) return page.tell('Fetch.continueRequest', { requestId })
      page.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      events.refusedNavigation(window, url)
    },
    'Runtime.consoleAPICalled'({ type, args }) {
      const text = args.map(({ description, value }) => description ?? String(value)).join(' ')
      events.console(window, CONSOLE_LEVELS[type] ?? 'log', text)
    },
    'Runtime.exceptionThrown'({ exceptionDetails: { exception, text } }) {
      events.console(window, 'error', exception?.description ?? text)
    },
  }

  const window: ChromiumWindow = {
    id: ++lastWindowId,
    targetId,
    page,
    secret,
    get arrived() {
      return arrived
    },
    get isCrashed() {
      return isCrashed
    },
    get isClosed() {
      return isClosed
    },
    get isFocused() {
      return focusedAt !== undefined
    },
    get focusedMs() {
      return focusedAt === undefined ? 0 : performance.now() - focusedAt
    },
    send: (channel, payload) => connection !== undefined && connection.send({ kind: 'event', channel, payload }),
    focus: () => void devTools.send('Target.activateTarget', { targetId }).catch(() => {}),
    reload() {
      leavesOnPurpose = true
      page.tell('Page.reload')
    },
    async close() {
      leavesOnPurpose = true
      // The browser gives a page half a second to end. One that is busy for longer could not even say its last words, so it is waited for.
      // A page that has not connected yet may still have the settings of an earlier run.
      if (connection) {
        // A window that this one were to open meanwhile would never come, nor would any after it.
        arrived = nextArrival()
        await withinTime(LAST_WORDS_MS, tools.takeSettings(page), undefined)
      }
      void devTools.send('Target.closeTarget', { targetId }).catch(() => {})
    },
    processId: () => tools.findProcess(sessionId),
    connect(socket, isAgain) {
      // A page that is closing may come again, and can open no further window.
      if (!isAgain) {
        connection = acceptPage(receive)
        arrive()
      }
      connection?.resume(socket)
    },
    arrange: bounds.apply,
    notice: (event, params) => listeners[event](params),
    crashed(reason) {
      isCrashed = true
      // When the page had not connected yet, others may be waiting for `arrived`, which the reloaded page will settle.
      if (connection) arrived = nextArrival()
      connection = undefined
      events.crashed(window, reason)
    },
    async detached() {
      if (isClosed) return
      isClosed = true
      focusedAt = undefined
      arrive()
      bounds.end()
      // The page's last words come on another way than the news of its end, and may be slower: a name that was just typed, say.
      await connection?.heardOut(LAST_WORDS_MS)
      events.closed(window)
    },
    checkResponding() {
      if (!isCrashed) checkForHang()
    },
  }

  // Not awaited: the new window stands still, and answers all these commands only after the last one lets it run.
  page.tell('Page.enable')
  page.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  const source = `(() => { const WINDOW_SECRET = '${secret}';\n${tools.connectScript}\n})()`
  page.tell('Page.addScriptToEvaluateOnNewDocument', { source })
  page.tell('Runtime.runIfWaitingForDebugger')
  return window
}
