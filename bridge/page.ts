/**
 * Runs in every page before the page's own scripts: connects to the host, puts `vexa` in place and keeps
 * the browser's own habits (tabs, reload keys, menus, zoom) away from what is an application's window.
 */
import { createMessageReader, encodeMessage, type Frame, type ToHost, type ToPage } from './wire.ts'
import { createVexa, type HostConnection } from './vexa.ts'

/** The host wraps this script in a function that defines it, so that no other script of the page can see it. */
declare const WINDOW_SECRET: string

/** Where the host's debugger finds the dropped files of a request. A made-up file has no path there. */
declare global {
  // oxlint-disable-next-line no-var
  var droppedFiles: Map<number, readonly File[]>
}

function connectToHost(secret: string): HostConnection {
  const socket = new WebSocket(`ws://${location.host}/bridge?${secret}`)
  socket.binaryType = 'arraybuffer'
  const unsent: Frame[] = []
  const waiting = new Map<number, { resolve(value: never): void; reject(reason: unknown): void }>()
  const listeners = new Map<string, Set<(payload: never) => void>>()
  let lastId = 0
  let ended = false

  const send = (message: ToHost) => {
    for (const frame of encodeMessage(message)) {
      if (socket.readyState === WebSocket.OPEN) socket.send(frame)
      else unsent.push(frame)
    }
  }

  const ask = (message: (id: number) => ToHost) =>
    new Promise<never>((resolve, reject) => {
      if (ended) return reject(new Error('HOST_GONE'))
      const id = ++lastId
      send(message(id))
      waiting.set(id, { resolve, reject })
    })

  socket.onopen = () => {
    for (const frame of unsent.splice(0)) socket.send(frame)
  }
  const read = createMessageReader<ToPage>((message) => {
    if (message.kind === 'event') {
      // Who subscribes meanwhile hears of the next event.
      const current = [...(listeners.get(message.channel) ?? [])]
      for (const listener of current) {
        try {
          listener(message.payload as never)
        } catch (error) {
          reportError(error)
        }
      }
      return
    }
    const answer = waiting.get(message.id)
    waiting.delete(message.id)
    if (message.kind === 'reply') answer?.resolve(message.value as never)
    else answer?.reject(new Error(message.message))
  })
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => read(typeof data === 'string' ? data : new Uint8Array(data))
  socket.onclose = () => {
    ended = true
    for (const answer of waiting.values()) answer.reject(new Error('HOST_GONE'))
    waiting.clear()
  }

  const tellFocus = () => send({ kind: 'focus', focused: document.hasFocus() })
  addEventListener('focus', tellFocus)
  addEventListener('blur', tellFocus)
  addEventListener('load', () => {
    tellFocus()
    send({ kind: 'loaded' })
  })
  addEventListener('resize', () => send({ kind: 'resized' }))

  return {
    request: (channel, ...args) => ask((id) => ({ kind: 'request', id, channel, args })),
    subscribe(channel, listener) {
      const own = (payload: never) => listener(payload)
      const ofChannel = listeners.get(channel) ?? new Set()
      listeners.set(channel, ofChannel.add(own))
      return () => void ofChannel.delete(own)
    },
    grantDroppedFiles: (files) =>
      ask((id) => {
        droppedFiles.set(id, [...files])
        return { kind: 'droppedFiles', id }
      }),
  }
}

/** Keys that would open browser windows, leave the page or change its size. */
function isBrowserKey(event: KeyboardEvent): boolean {
  const key = event.key.toLowerCase()
  if (['f1', 'f3', 'f5', 'f6', 'f7', 'f9', 'f12'].includes(key)) return true
  if (event.altKey && !isTextField(event.target) && ['arrowleft', 'arrowright', 'home'].includes(key)) return true
  // The browser's own task manager; a report to its maker, with a picture of the window.
  if (event.shiftKey && (key === 'escape' || (event.altKey && key === 'i'))) return true
  if (!event.ctrlKey && !event.metaKey) return false
  if (key === 'f4') return true
  // Text fields need two of them.
  if (event.shiftKey && (key === 'delete' || /^[a-uwxy]$/.test(key))) return true
  return key.length === 1 ? 'defghjklnoprstuw+-=0'.includes(key) : key === 'tab' || key === 'pageup' || key === 'pagedown'
}

function isTextField(target: EventTarget | null): target is HTMLElement {
  return target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea'))
}

function keepBrowserHabitsAway(): void {
  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), { capture: true })
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
  addEventListener('contextmenu', (event) => !isTextField(event.target) && event.preventDefault())
  // What is typed may name a patient. The browser would write it down for good, and offer it with the next one.
  addEventListener('focusin', ({ target }) => isTextField(target) && target.setAttribute('autocomplete', 'off'))
  // A file dropped beside its target must not replace the page.
  for (const type of ['dragover', 'drop'] as const) {
    addEventListener(type, (event) => {
      if (event.defaultPrevented) return
      event.preventDefault()
      if (event.dataTransfer) event.dataTransfer.dropEffect = 'none'
    })
  }
}

/** The browser then asks the host whether the window may close. */
function letHostDecideClosing(): void {
  let isNavigating = false
  // A page that goes elsewhere, or reloads itself, does not close its window.
  globalThis.navigation?.addEventListener('navigate', (event) => {
    isNavigating = !event.destination.sameDocument
  })
  addEventListener('beforeunload', (event) => {
    if (!isNavigating) event.preventDefault()
    isNavigating = false
  })
}

if (window === window.top) {
  Object.defineProperty(globalThis, 'droppedFiles', { value: new Map(), enumerable: false })
  keepBrowserHabitsAway()
  letHostDecideClosing()
  globalThis.vexa = createVexa(connectToHost(WINDOW_SECRET))
}
