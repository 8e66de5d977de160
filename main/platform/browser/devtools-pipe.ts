/** Speaks with the browser over its debugging pipe: JSON messages that end in a zero byte. */
import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'

export type Command = keyof ProtocolMapping.Commands
export type CommandParams<C extends Command> = ProtocolMapping.Commands[C]['paramsType'][0]
type Reply<C extends Command> = ProtocolMapping.Commands[C]['returnType']

type Event = keyof ProtocolMapping.Events
export type EventParams<E extends Event> = ProtocolMapping.Events[E][0]

/** Why a command fails when the browser has ended, or a start when the user has closed its window. */
export class BrowserEnded extends Error {}

export type DevTools = {
  /** Rejects when the browser refuses the command or has ended. */
  send<C extends Command>(method: C, params?: CommandParams<C>, sessionId?: string): Promise<Reply<C>>
  on<E extends Event>(event: E, listener: (params: EventParams<E>, sessionId: string) => void): void
}

type Listener = (params: unknown, sessionId: string) => void

export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waiting = new Map<number, { resolve(reply: unknown): void; reject(error: Error): void; method: string }>()
  const listeners = new Map<string, Listener[]>()
  let unfinished: Buffer[] = []
  let lastId = 0
  let ended = false

  const receive = (text: string) => {
    const { id, result, error, method, params, sessionId } = JSON.parse(text)
    if (id === undefined) {
      for (const listener of listeners.get(method) ?? []) listener(params, sessionId)
      return
    }
    const call = waiting.get(id)
    waiting.delete(id)
    if (error) call?.reject(new Error(`${call.method}: ${error.message}`))
    else call?.resolve(result)
  }

  fromBrowser.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      unfinished.push(chunk.subarray(start, end))
      const text = Buffer.concat(unfinished).toString()
      unfinished = []
      start = end + 1
      receive(text)
    }
    if (start < chunk.length) unfinished.push(chunk.subarray(start))
  })

  const end = () => {
    ended = true
    for (const { reject, method } of waiting.values()) reject(new BrowserEnded(`${method}: the browser has ended`))
    waiting.clear()
  }
  fromBrowser.on('close', end)
  fromBrowser.on('error', end)
  toBrowser.on('error', end)

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (ended) return reject(new BrowserEnded(`${method}: the browser has ended`))
        const id = ++lastId
        waiting.set(id, { resolve, reject, method })
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      }),
    on: (event, listener) => void listeners.set(event, [...(listeners.get(event) ?? []), listener as Listener]),
  }
}
