/** A page's connection to the host: requests with their answers, events, and what the host wants to know of the window. */
import type { EventChannel, Events, RequestArguments, RequestChannel, RequestReply } from './channels.ts'
import { createLink } from './link.ts'
import type { ToHost, ToPage } from './wire.ts'

export type Unsubscribe = () => void

export type HostConnection = {
  request<C extends RequestChannel>(channel: C, ...args: RequestArguments<C>): Promise<RequestReply<C>>
  subscribe<C extends EventChannel>(channel: C, listener: (payload: Events[C]) => void): Unsubscribe
  /** Grants the files that the user has dropped. The host learns their paths from the browser, so no page can name others. */
  grantDroppedFiles(files: readonly File[]): Promise<RequestReply<'fs:grantDroppedPaths'>>
}

/** Dropped files, by the id of the request that is about them. The host finds them here and asks the browser for their paths. */
declare global {
  // oxlint-disable-next-line no-var
  var droppedFiles: Map<number, readonly File[]>
}

const RECONNECT_MS = 100

export function connectToHost(secret: string): HostConnection {
  Object.defineProperty(globalThis, 'droppedFiles', { value: new Map(), enumerable: false })
  const waiting = new Map<number, { resolve(value: never): void; reject(reason: unknown): void }>()
  const listeners = new Map<string, Set<(payload: never) => void>>()
  let lastId = 0
  let hasOpened = false
  let ended = false

  const ask = (message: (id: number) => ToHost) =>
    new Promise<never>((resolve, reject) => {
      if (ended) return reject(new Error('HOST_GONE'))
      const id = ++lastId
      link.send(message(id))
      waiting.set(id, { resolve, reject })
    })

  const link = createLink<ToHost, ToPage>((message) => {
    if (message.kind === 'event') {
      // A copy, so that listeners who subscribe during this event hear only the next one.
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

  function connect(): void {
    const socket = new WebSocket(`ws://${location.host}/bridge?${secret}${hasOpened ? '&again' : ''}`)
    socket.binaryType = 'arraybuffer'
    socket.onopen = () => {
      hasOpened = true
      const read = link.resume((frame) => socket.send(frame))
      socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => read(typeof data === 'string' ? data : new Uint8Array(data))
    }
    socket.onclose = ({ code }) => {
      // The browser has cut the connection, because the computer goes to sleep or the page was frozen to save the battery.
      if (code === 1006) return void setTimeout(connect, RECONNECT_MS)
      ended = true
      for (const answer of waiting.values()) answer.reject(new Error('HOST_GONE'))
      waiting.clear()
    }
  }
  connect()

  const tellFocus = () => link.send({ kind: 'focus', focused: document.hasFocus() })
  addEventListener('focus', tellFocus)
  addEventListener('blur', tellFocus)
  addEventListener('load', () => {
    tellFocus()
    link.send({ kind: 'loaded' })
  })
  addEventListener('resize', () => link.send({ kind: 'resized' }))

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
