/** Speaks with the browser over its debugging pipe: JSON messages that end in a zero byte. */
import type { Readable, Writable } from 'node:stream'

type Params = Readonly<Record<string, unknown>>
// The browser's replies are read field by field at the place that knows the command.
// oxlint-disable-next-line typescript/no-explicit-any
type Reply = any

export type DevTools = {
  /** Rejects when the browser refuses the command or has ended. */
  send(method: string, params?: Params, sessionId?: string): Promise<Reply>
  on(event: string, listener: (params: Reply, sessionId: string) => void): void
}

export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevTools {
  const waiting = new Map<number, { resolve(value: Reply): void; reject(error: Error): void; method: string }>()
  const listeners = new Map<string, ((params: Reply, sessionId: string) => void)[]>()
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
    for (const { reject, method } of waiting.values()) reject(new Error(`${method}: the browser has ended`))
    waiting.clear()
  }
  fromBrowser.on('close', end)
  fromBrowser.on('error', end)
  toBrowser.on('error', end)

  return {
    send: (method, params = {}, sessionId) =>
      new Promise((resolve, reject) => {
        if (ended) return reject(new Error(`${method}: the browser has ended`))
        const id = ++lastId
        waiting.set(id, { resolve, reject, method })
        toBrowser.write(`${JSON.stringify({ id, method, params, sessionId })}\0`)
      }),
    on: (event, listener) => void listeners.set(event, [...(listeners.get(event) ?? []), listener]),
  }
}
