/** Further windows are asked for at any moment, also while pages are empty, crash, hang or are closed. */
import { EventEmitter } from 'node:events'
import { beforeEach, expect, it, vi } from 'vitest'
import type { WebSocket } from 'ws'
import { encodeMessage } from '#bridge/wire.ts'
import type { WindowEvents, WindowOptions } from '../../core/desktop.ts'
import type { DevTools } from '../browser/devtools-pipe.ts'
import { watchWindows } from './chromium-windows.ts'

const OPTIONS: WindowOptions = { fragment: '', width: 1280, height: 800, minWidth: 960, minHeight: 640, maximised: true }
const SOCKET = { on: () => {}, send: () => {} } as unknown as WebSocket

let methods: string[]
let expressions: unknown[]
let isPageThere: boolean
/** What the browser answers to the next questions for the state of a window. */
let windowStates: string[]
let takeSettings: () => Promise<void>
/** The page is caught in a loop until this is called. */
let endLoop: (() => void) | undefined
let tell: (event: string, params: object, sessionId?: string) => void
const openHost = vi.fn()
const lastClosed = vi.fn()
const openedFromOutside = vi.fn()
/** What the host has heard of the page, in this order. */
let heard: string[]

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
  const events = {
    request: async (_window: unknown, channel: string) => void heard.push(channel),
    closed: () => heard.push('closed'),
    crashed: () => {},
    mayClose: () => heard.push('may it close?') < 0,
  } as unknown as WindowEvents
  const tools = { devTools, events, connectScript: '', promptScript: '', findProcess: async () => undefined, takeSettings: () => takeSettings() }
  return watchWindows(tools, { prepareFirst: () => {}, openHost, lastClosed, openedFromOutside })
}
const attach = () => tell('Target.attachedToTarget', { sessionId: 's', targetInfo: { targetId: 't' }, waitingForDebugger: false })

beforeEach(() => {
  methods = []
  heard = []
  expressions = []
  isPageThere = true
  windowStates = []
  takeSettings = async () => {}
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
  first.connect(SOCKET, false)
  await vi.waitFor(() => expect(expressions.at(-1)).toContain('void open('))
})

it('brings a crashed page back before it opens a further window from it', async () => {
  const windows = startWindows()
  attach()
  const first = await windows.open(OPTIONS)
  first.connect(SOCKET, false)
  tell('Target.targetCrashed', { targetId: 't', status: 'crashed', errorCode: 5 })
  void windows.open(OPTIONS)
  await new Promise((resolve) => setImmediate(resolve))
  expect(expressions.join()).not.toContain('open(')
  expect(methods).toContain('Page.reload')
  first.connect(SOCKET, false)
  await vi.waitFor(() => expect(expressions.at(-1)).toContain('void open('))
})

it('ends the endless loop of a page that alone can open a further window', async () => {
  vi.useFakeTimers()
  const windows = startWindows()
  attach()
  const first = await windows.open(OPTIONS)
  first.connect(SOCKET, false)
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

it('hears what a page has said last, though the news of its end comes first', async () => {
  const windows = startWindows()
  attach()
  const socket = Object.assign(new EventEmitter(), { readyState: 1, send: () => {}, terminate: () => {} })
  ;(await windows.open(OPTIONS)).connect(socket as unknown as WebSocket, false)
  tell('Target.detachedFromTarget', { sessionId: 's' })
  expect(lastClosed).toHaveBeenCalled()
  const heardOut = windows.heardOut()
  await new Promise((resolve) => setImmediate(resolve))
  for (const frame of encodeMessage({ kind: 'request', id: 1, channel: 'volumeMeasure:apply', args: [] })) socket.emit('message', Buffer.from(frame as string), false)
  socket.emit('close')
  await heardOut
  expect(heard).toEqual(['volumeMeasure:apply', 'closed'])
})

it('closes a page once that has handed over its settings, since the browser would end a busy one before, and opens nothing from it meanwhile', async () => {
  const windows = startWindows()
  attach()
  const window = await windows.open(OPTIONS)
  window.connect(SOCKET, false)
  let hasTaken: () => void
  takeSettings = () => new Promise((resolve) => (hasTaken = resolve))
  window.close()
  void windows.open(OPTIONS)
  await new Promise((resolve) => setImmediate(resolve))
  expect(expressions.join()).not.toContain('open(')
  expect(methods).not.toContain('Target.closeTarget')
  hasTaken!()
  await vi.waitFor(() => expect(methods).toContain('Target.closeTarget'))
})

it('stays open when the user reloads the page by the menu of the title bar', async () => {
  const windows = startWindows()
  attach()
  await windows.open(OPTIONS)
  const askToLeave = () => tell('Page.javascriptDialogOpening', { type: 'beforeunload' }, 's')
  tell('Page.frameStartedNavigating', { navigationType: 'reload' }, 's')
  askToLeave()
  expect(heard).toEqual([])
  askToLeave()
  expect(heard).toEqual(['may it close?'])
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

it('tells what another program has opened in this browser, and nothing that a page opens', () => {
  startWindows()
  const open = (url: string) => tell('Target.attachedToTarget', { sessionId: 'n', targetInfo: { targetId: 'n', url }, waitingForDebugger: true })
  tell('Page.windowOpen', { url: 'https://page.example/' }, 's')
  for (const url of ['https://page.example/', 'https://mail.example/']) open(url)
  expect(openedFromOutside.mock.calls).toEqual([['https://mail.example/']])
})
