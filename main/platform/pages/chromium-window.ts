/** One application window of the browser, and what its page may do with it. */
import { randomBytes } from 'node:crypto'
import type Protocol from 'devtools-protocol'
import type { WebSocket } from 'ws'
import type { ToHost } from '#bridge/wire.ts'
import type { DesktopWindow, WindowEvents, WindowOptions } from '../../core/desktop.ts'
import type { DevTools, EventParams } from '../browser/devtools-pipe.ts'
import { isApplicationPage } from '../browser/page-address.ts'
import { answer, listen, sendMessage } from './page-connection.ts'
import { createPageSession, type PageSession, type Target } from './page-session.ts'

const CONSOLE_LEVELS: Readonly<Record<string, 'log' | 'warn' | 'error'>> = { warning: 'warn', error: 'error', assert: 'error' }

/** What a window needs to hear of its page. */
export const PAGE_EVENTS = [
  'Page.frameNavigated', 'Page.loadEventFired', 'Page.javascriptDialogOpening', 'Fetch.requestPaused', 'Runtime.consoleAPICalled',
  'Runtime.exceptionThrown', 'Inspector.targetCrashed',
] as const
type PageEvent = (typeof PAGE_EVENTS)[number]
type PageListeners = { readonly [E in PageEvent]: (params: EventParams<E>) => void }

/** Long enough for the user to let go of the window's edge. */
const RESIZE_SETTLES_MS = 250

export type ChromiumWindow = DesktopWindow & {
  readonly page: PageSession
  /** The page that knows it is this window's page. */
  readonly secret: string
  /** Settles when the page has connected, or never will. Until then the window shows an empty page of no origin, or a crashed one. */
  readonly arrived: Promise<void>
  readonly isCrashed: boolean
  connect(socket: WebSocket): void
  place(options: WindowOptions): Promise<void>
  /** Takes an event of the page's debugging session. */
  notice<E extends PageEvent>(event: E, params: EventParams<E>): void
  /** The browser reports that the window is gone. */
  detached(): void
  /** Tells of a page that has not answered since the last call, or does again. */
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
}

/** What the browser's own page for a failed load knows of it. */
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
  let socket: WebSocket | undefined
  let isClosed = false
  let isFocused = false
  let isCrashed = false
  let unreachable: string | undefined
  let leavesOnPurpose = false
  let isPinged = false
  let isHung = false
  let resizeTimer: NodeJS.Timeout | undefined

  const systemWindow = () => devTools.send('Browser.getWindowForTarget', { targetId })
  const setBounds = (windowId: number, bounds: Protocol.Browser.Bounds) =>
    devTools.send('Browser.setWindowBounds', { windowId, bounds })

  /** The system lets a window get smaller than its content can bear; there is no way to forbid it beforehand. */
  async function keepMinimumSize(): Promise<void> {
    const { windowId, bounds: { windowState, width = 0, height = 0 } } = await systemWindow()
    if (windowState !== 'normal') return
    // A display that shows everything at twice its size may have less room than that.
    const room = (await page.evaluate('({ width: screen.availWidth, height: screen.availHeight })')) as { width: number; height: number }
    const minWidth = Math.min(options.minWidth, room.width)
    const minHeight = Math.min(options.minHeight, room.height)
    if (width >= minWidth && height >= minHeight) return
    await setBounds(windowId, { width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  }

  async function grantDroppedFiles(id: number): Promise<unknown> {
    const key = Number(id)
    const paths = await page.pathsOfFiles(`(() => { const files = droppedFiles.get(${key}); droppedFiles.delete(${key}); return files })()`)
    return events.request(window, 'fs:grantDroppedPaths', [paths])
  }

  async function request(channel: string, args: readonly unknown[]): Promise<unknown> {
    // Its paths come from the browser alone.
    if (channel === 'fs:grantDroppedPaths') throw new Error('NOT_AVAILABLE')
    return events.request(window, channel, args)
  }

  function receive(from: WebSocket, message: ToHost): void {
    switch (message.kind) {
      case 'request':
        void answer(from, message.id, () => request(message.channel, message.args))
        break
      case 'droppedFiles':
        void answer(from, message.id, () => grantDroppedFiles(message.id))
        break
      case 'loaded':
        events.ready(window)
        break
      case 'focus':
        isFocused = message.focused
        break
      case 'resized':
        clearTimeout(resizeTimer)
        resizeTimer = setTimeout(() => void keepMinimumSize().catch(() => {}), RESIZE_SETTLES_MS)
    }
  }

  async function tellFailedLoad(address: string): Promise<void> {
    const reason = await page.evaluate(LOAD_FAILURE).catch(() => 'for an unknown reason')
    events.loadFailed(window, `${String(reason)}, ${address}`)
  }

  const listeners: PageListeners = {
    'Page.frameNavigated'({ frame }) {
      if (!frame.parentId) unreachable = frame.unreachableUrl
    },
    'Page.loadEventFired'() {
      isCrashed = leavesOnPurpose = false
      // Tells what the page has written until now too. From then on each error that is made, thrown or not, has its script
      // read a second time; that need not hold up the first paint.
      page.tell('Runtime.enable')
      if (unreachable) void tellFailedLoad(unreachable)
      // Without a gesture of the user a page may not ask before it is closed.
      const title = options.title === undefined ? '' : `document.title = ${JSON.stringify(options.title)}`
      page.tell('Runtime.evaluate', { expression: title, userGesture: true })
    },
    'Page.javascriptDialogOpening'({ type }) {
      // The host owns all questions; the only one that a page brings up is whether its window may close.
      page.tell('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' && (leavesOnPurpose || events.mayClose(window)) })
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
    'Inspector.targetCrashed'() {
      isCrashed = true
      // Whoever waits already goes on waiting.
      if (socket) arrived = nextArrival()
      socket = undefined
      events.crashed(window)
    },
  }

  const window: ChromiumWindow = {
    id: ++lastWindowId,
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
      return isFocused
    },
    send: (channel, payload) => socket !== undefined && sendMessage(socket, { kind: 'event', channel, payload }),
    focus: () => void devTools.send('Target.activateTarget', { targetId }).catch(() => {}),
    reload() {
      leavesOnPurpose = true
      page.tell('Page.reload')
    },
    close() {
      leavesOnPurpose = true
      void devTools.send('Target.closeTarget', { targetId }).catch(() => {})
    },
    processId: () => tools.findProcess(sessionId),
    connect(next) {
      socket = next
      arrive()
      listen(next, (message) => receive(next, message))
    },
    async place({ width, height, position, maximised }) {
      const { windowId } = await systemWindow()
      await setBounds(windowId, { width, height, ...(position && { left: position.x, top: position.y }) })
      if (maximised) await setBounds(windowId, { windowState: 'maximized' })
    },
    notice: (event, params) => listeners[event](params),
    detached() {
      if (isClosed) return
      isClosed = true
      isFocused = false
      arrive()
      clearTimeout(resizeTimer)
      socket?.terminate()
      events.closed(window)
    },
    checkResponding() {
      if (isCrashed) return
      if (isPinged) {
        if (!isHung) events.hung(window)
        isHung = true
        return
      }
      isPinged = true
      const answered = () => {
        if (isHung && !isClosed) events.responsive(window)
        isPinged = isHung = false
      }
      page.send('Runtime.evaluate', { expression: '1' }).then(answered, answered)
    },
  }

  // Not awaited: a window that waits for its debugger answers only once it may run.
  page.tell('Page.enable')
  page.tell('Inspector.enable')
  page.tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  const source = `(() => { const WINDOW_SECRET = '${secret}';\n${tools.connectScript}\n})()`
  page.tell('Page.addScriptToEvaluateOnNewDocument', { source })
  page.tell('Runtime.runIfWaitingForDebugger')
  return window
}
