/** Further windows are asked for at any moment, also while pages are empty, crash, hang or are closed. */
import { beforeEach, expect, it, vi } from 'vitest'
import type { WebSocket } from 'ws'
import type { WindowEvents, WindowOptions } from '../../core/desktop.ts'
import type { DevTools } from '../browser/devtools-pipe.ts'
import { watchWindows } from './chromium-windows.ts'

const OPTIONS: WindowOptions = { fragment: '', width: 1280, height: 800, minWidth: 960, minHeight: 640, maximised: true }

let methods: string[]
let expressions: unknown[]
let isPageThere: boolean
/** What the browser answers to the next questions for the state of a window. */
let windowStates: string[]
/** The page is caught in a loop until this is called. */
let endLoop: (() => void) | undefined
let tell: (event: string, params: object, sessionId?: string) => void
const openHost = vi.fn()
const lastClosed = vi.fn()

function startWindows() {
  const listeners: [event: string, listener: (params: object, sessionId?: string) => void][] = []
  tell = (event, params, sessionId) => {
    for (const [name, listener] of listeners) if (name === event) listener(params, sessionId)
  }
  const devTools = {
    async send(method: string, params: { expression?: string } = {}) {
      methods.push(method)
      if (method === 'Runtime.terminateExecution') endLoop?.()
      if (method === 'Browser.getWindowForTarget') return { bounds: { windowState: windowStates.shift() } }
      if (method !== 'Runtime.evaluate') return {}
      if (!isPageThere) throw new Error('Session with given id not found.')
      if (endLoop) await new Promise<void>((resolve) => (endLoop = resolve))
      expressions.push(params.expression)
      return { result: {} }
    },
    on: (event: string, listener: (params: object) => void) => void listeners.push([event, listener]),
  } as unknown as DevTools
  const events = { closed: () => {}, crashed: () => {}, mayClose: () => false } as unknown as WindowEvents
  const tools = { devTools, events, connectScript: '', promptScript: '', findProcess: async () => undefined }
  return watchWindows(tools, { prepareFirst: () => {}, openHost, lastClosed })
}
const attach = () => tell('Target.attachedToTarget', { sessionId: 's', targetInfo: { targetId: 't' }, waitingForDebugger: false })

beforeEach(() => {
  methods = []
  expressions = []
  isPageThere = true
  windowStates = []
  endLoop = undefined
  vi.clearAllMocks()
})

it('opens a further window only from a page that has arrived, for an empty one has no cookie', async () => {
  const windows = startWindows()
  attach()
  const first = await windows.open(OPTIONS)
  void windows.open(OPTIONS)
  await new Promise((resolve) => setImmediate(resolve))
  expect(expressions.join()).not.toContain('open(')
  first.connect({ on: () => {} } as unknown as WebSocket)
  await vi.waitFor(() => expect(expressions.at(-1)).toContain('void open('))
})

it('brings a crashed page back before it opens a further window from it', async () => {
  const windows = startWindows()
  attach()
  const first = await windows.open(OPTIONS)
  const socket = { on: () => {} } as unknown as WebSocket
  first.connect(socket)
  tell('Inspector.targetCrashed', {}, 's')
  void windows.open(OPTIONS)
  await new Promise((resolve) => setImmediate(resolve))
  expect(expressions.join()).not.toContain('open(')
  expect(methods).toContain('Page.reload')
  first.connect(socket)
  await vi.waitFor(() => expect(expressions.at(-1)).toContain('void open('))
})

it('ends the endless loop of a page that alone can open a further window', async () => {
  vi.useFakeTimers()
  const windows = startWindows()
  attach()
  const first = await windows.open(OPTIONS)
  first.connect({ on: () => {} } as unknown as WebSocket)
  endLoop = () => {}
  void windows.open(OPTIONS)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(methods).toContain('Runtime.terminateExecution')
})

it('keeps a minimised window open only once the browser has brought it back, because the browser would leave it dark', async () => {
  const windows = startWindows()
  attach()
  await windows.open(OPTIONS)
  await new Promise((resolve) => setImmediate(resolve))
  windowStates = ['minimized', 'minimized', 'maximized']
  tell('Page.javascriptDialogOpening', { type: 'beforeunload' }, 's')
  await vi.waitFor(() => expect(methods).toContain('Page.handleJavaScriptDialog'))
  expect(windowStates).toEqual([])
})

it.each([
  ['before the host asks for it', () => {}],
  ['while the host asks for it', attach],
])('ends the program when the user has closed the first window %s', async (_, arrive) => {
  isPageThere = false
  const windows = startWindows()
  arrive()
  void windows.open(OPTIONS)
  await vi.waitFor(() => expect(lastClosed).toHaveBeenCalled())
  expect(openHost).not.toHaveBeenCalled()
})
