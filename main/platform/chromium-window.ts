/** One application window of the browser: its page, its connection and what the page may do with the window. */
import { randomBytes } from 'node:crypto'
import type { WebSocket } from 'ws'
import type { ToHost, ToPage } from '#bridge/wire.ts'
import { decodeMessage, encodeMessage } from '#bridge/wire.ts'
import type { DesktopWindow, WindowEvents, WindowOptions } from './desktop.ts'
import type { DevTools } from './devtools-pipe.ts'
import { BOOT_ADDRESS, isApplicationPage } from './page-address.ts'
import type { PromptingPage } from './page-dialogs.ts'

const CONSOLE_LEVELS: Readonly<Record<string, 'log' | 'warn' | 'error'>> = { warning: 'warn', error: 'error', assert: 'error' }
/** Long enough for the user to let go of the window's edge. */
const RESIZE_SETTLES_MS = 250

export type ChromiumWindow = DesktopWindow & PromptingPage & {
  readonly targetId: string
  readonly sessionId: string
  readonly secret: string
  /** Shows another document of ours in the window. */
  navigate(address: string): Promise<void>
  evaluate(expression: string): Promise<unknown>
  connect(socket: WebSocket): void
  place(options: WindowOptions): Promise<void>
  /** Events of the window's debugging session. */
  // oxlint-disable-next-line typescript/no-explicit-any
  notice(event: string, params: any): void
  /** The browser reports that the window is gone. */
  detached(): void
  /** Tells of a page that answers late, or again. */
  checkResponding(): void
}

export type PageScripts = {
  /** Connects a page, before the page's own scripts run. */
  readonly connect: string
  /** Shows the host's questions in a page. */
  readonly prompt: string
}

let lastWindowId = 0

/** Dropped when the page has gone. */
function sendMessage(socket: WebSocket, message: ToPage): void {
  if (socket.readyState !== socket.OPEN) return
  const pieces = encodeMessage(message)
  for (const [index, piece] of pieces.entries()) socket.send(piece, { binary: true, fin: index === pieces.length - 1 })
}

export function adoptWindow(
  devTools: DevTools,
  target: { readonly targetId: string; readonly sessionId: string },
  scripts: PageScripts,
  options: WindowOptions,
  events: WindowEvents,
  findProcess: (sessionId: string) => Promise<number | undefined>,
): ChromiumWindow {
  const { targetId, sessionId } = target
  const secret = randomBytes(24).toString('hex')
  const send = (method: string, params?: Record<string, unknown>) => devTools.send(method, params, sessionId)
  /** For commands whose failure only means that the window has gone meanwhile. */
  const tell = (method: string, params?: Record<string, unknown>) => void send(method, params).catch(() => {})

  let socket: WebSocket | undefined
  let isClosed = false
  let isFocused = false
  let isCrashed = false
  let leavesOnPurpose = false
  let pingPending = false
  let isHung = false
  let resizeTimer: NodeJS.Timeout | undefined

  async function bounds(): Promise<{ windowId: number; bounds: { width: number; height: number; windowState: string } }> {
    return devTools.send('Browser.getWindowForTarget', { targetId })
  }

  /** The system lets a window get smaller than its content can bear; there is no way to forbid it beforehand. */
  async function keepMinimumSize(): Promise<void> {
    const { windowId, bounds: now } = await bounds()
    if (now.windowState !== 'normal' || (now.width >= options.minWidth && now.height >= options.minHeight)) return
    const enough = { width: Math.max(now.width, options.minWidth), height: Math.max(now.height, options.minHeight) }
    await devTools.send('Browser.setWindowBounds', { windowId, bounds: enough })
  }

  /** The paths of the files that the page put aside; the browser knows them, a page cannot invent one. */
  async function droppedPaths(id: number): Promise<string[]> {
    const objectGroup = `dropped-${id}`
    const expression = `(() => { const files = droppedFiles.get(${Number(id)}); droppedFiles.delete(${Number(id)}); return files })()`
    try {
      const { result } = await send('Runtime.evaluate', { expression, objectGroup })
      const { result: properties } = await send('Runtime.getProperties', { objectId: result.objectId, ownProperties: true })
      const files: string[] = properties.flatMap((property: { value?: { objectId?: string; subtype?: string } }) => property.value?.objectId ?? [])
      const paths = await Promise.all(files.map((objectId) => send('DOM.getFileInfo', { objectId }).then(({ path }) => path as string, () => '')))
      return [...new Set(paths.filter(Boolean))]
    } finally {
      tell('Runtime.releaseObjectGroup', { objectGroup })
    }
  }

  /** Answers the object's handle, or its value. */
  async function evaluatePrompt(expression: string, returnByValue: boolean) {
    const { executionContextId: contextId } = await send('Page.createIsolatedWorld', { frameId: targetId, worldName: 'prompt' })
    const full = `${scripts.prompt};${expression}`
    const { result, exceptionDetails } = await send('Runtime.evaluate', {
      expression: full, contextId, userGesture: true, awaitPromise: true, returnByValue,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.text)
    return result
  }

  async function answer(asker: WebSocket, id: number, work: () => Promise<unknown>): Promise<void> {
    const reply = (message: ToPage) => sendMessage(asker, message)
    try {
      reply({ kind: 'reply', id, value: await work() })
    } catch (error) {
      reply({ kind: 'refusal', id, message: error instanceof Error ? error.message : String(error) })
    }
  }

  function receive(asker: WebSocket, message: ToHost): void {
    switch (message.kind) {
      case 'request':
        if (message.channel === 'fs:grantDroppedPaths') void answer(asker, message.id, () => Promise.reject(new Error('NOT_AVAILABLE')))
        else void answer(asker, message.id, () => events.request(window, message.channel, message.args))
        break
      case 'droppedFiles':
        void answer(asker, message.id, async () => events.request(window, 'fs:grantDroppedPaths', [await droppedPaths(message.id)]))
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

  const window: ChromiumWindow = {
    id: ++lastWindowId,
    targetId,
    sessionId,
    secret,
    get isClosed() {
      return isClosed
    },
    get isFocused() {
      return isFocused
    },
    send(channel, payload) {
      if (socket) sendMessage(socket, { kind: 'event', channel, payload })
    },
    focus: () => void devTools.send('Target.activateTarget', { targetId }).catch(() => {}),
    reload() {
      leavesOnPurpose = true
      tell('Page.reload')
    },
    close() {
      leavesOnPurpose = true
      devTools.send('Target.closeTarget', { targetId }).catch(() => {})
    },
    processId: () => findProcess(sessionId),
    async navigate(address) {
      await send('Page.navigate', { url: address })
    },
    async evaluate(expression) {
      const { result, exceptionDetails } = await send('Runtime.evaluate', {
        expression, userGesture: true, awaitPromise: true, returnByValue: true,
      })
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
    ask: async (expression) => (await evaluatePrompt(expression, true)).value,
    async askForFile(expression) {
      const { objectId } = await evaluatePrompt(expression, false)
      return objectId && (await send('DOM.getFileInfo', { objectId })).path
    },
    connect(next) {
      socket = next
      next.on('message', (data: Buffer) => {
        try {
          receive(next, decodeMessage(data) as ToHost)
        } catch (error) {
          console.error('[bridge] a page sent a message that cannot be read', error)
          next.close()
        }
      })
      next.on('error', () => next.terminate())
    },
    async place({ width, height, position, maximised }) {
      const { windowId } = await bounds()
      const size = { width, height, ...(position && { left: position.x, top: position.y }) }
      await devTools.send('Browser.setWindowBounds', { windowId, bounds: size })
      if (maximised) await devTools.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } })
    },
    notice(event, params) {
      switch (event) {
        case 'Page.loadEventFired':
          isCrashed = leavesOnPurpose = false
          // Without a gesture of the user a page may not ask before it is closed.
          tell('Runtime.evaluate', { expression: '1', userGesture: true })
          break
        case 'Page.javascriptDialogOpening':
          // The host owns all questions; the only one that a page brings up is whether it may go.
          tell('Page.handleJavaScriptDialog', { accept: params.type === 'beforeunload' && (leavesOnPurpose || events.mayClose(window)) })
          break
        case 'Fetch.requestPaused': {
          const { requestId, request } = params
          const allowed = isApplicationPage(request.url) || request.url === BOOT_ADDRESS
          if (allowed) return tell('Fetch.continueRequest', { requestId })
          tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
          events.refusedNavigation(window, request.url)
          break
        }
        case 'Runtime.consoleAPICalled': {
          const text = params.args.map((arg: { value?: unknown; description?: string }) => arg.description ?? String(arg.value)).join(' ')
          events.console(window, CONSOLE_LEVELS[params.type] ?? 'log', text)
          break
        }
        case 'Runtime.exceptionThrown': {
          const { exception, text } = params.exceptionDetails
          events.console(window, 'error', exception?.description ?? text)
          break
        }
        case 'Inspector.targetCrashed':
          isCrashed = true
          events.crashed(window)
      }
    },
    detached() {
      if (isClosed) return
      isClosed = true
      isFocused = false
      clearTimeout(resizeTimer)
      socket?.terminate()
      events.closed(window)
    },
    checkResponding() {
      if (isCrashed || isClosed) return
      if (pingPending) {
        if (!isHung) events.hung(window)
        isHung = true
        return
      }
      pingPending = true
      const answered = () => {
        pingPending = false
        if (isHung && !isClosed) events.responsive(window)
        isHung = false
      }
      send('Runtime.evaluate', { expression: '1' }).then(answered, answered)
    },
  }

  // Not awaited: a window that waits for its debugger answers only once it may run.
  tell('Page.enable')
  tell('Inspector.enable')
  tell('Runtime.enable')
  tell('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  const source = `(() => { const WINDOW_SECRET = '${secret}';\n${scripts.connect}\n})()`
  tell('Page.addScriptToEvaluateOnNewDocument', { source })
  tell('Runtime.runIfWaitingForDebugger')
  return window
}
