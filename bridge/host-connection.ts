/** A page's connection to the host: requests with their answers, events, and what the host wants to know of the window. */
import type { EventChannel, Events, RequestArguments, RequestChannel, RequestReply } from './channels.ts'
import { createMessageReader, encodeMessage, type Frame, type ToHost, type ToPage } from './wire.ts'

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

export function connectToHost(secret: string): HostConnection {
  Object.defineProperty(globalThis, 'droppedFiles', { value: new Map(), enumerable: false })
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
