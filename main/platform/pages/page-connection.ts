/** The host's end of its connection to a page. */
import type { WebSocket } from 'ws'
import { createLink } from '#bridge/link.ts'
import type { ToHost, ToPage } from '#bridge/wire.ts'
import { withinTime } from '../../core/time-limit.ts'

/** The longest text of a message. The headers of a whole series need a third of it, and parsing a longer text would hold up all windows. */
const MAX_TEXT_BYTES = 64 * 1024 * 1024

export type PageConnection = {
  /** Answers false once the page has said something that cannot be read, after which it hears nothing more. */
  send(message: ToPage): boolean
  /** Takes a WebSocket of the page, the first or one after a cut. */
  resume(socket: WebSocket): void
  /** Call when the page is going. Settles when each of its messages has been received, or after this time. */
  heardOut(limitMs: number): Promise<void>
}

/** The answer goes to the page that asked, even if the window has loaded another one since. */
export async function answer(page: PageConnection, id: number, work: () => Promise<unknown>): Promise<void> {
  try {
    page.send({ kind: 'reply', id, value: await work() })
  } catch (error) {
    page.send({ kind: 'refusal', id, message: error instanceof Error ? error.message : String(error) })
  }
}

export function acceptPage(receive: (from: PageConnection, message: ToHost) => void): PageConnection {
  const link = createLink<ToPage, ToHost>((message) => receive(connection, message))
  let current: WebSocket | undefined
  let isReadable = true

  const connection: PageConnection = {
    send(message) {
      if (isReadable) link.send(message)
      return isReadable
    },
    resume(socket) {
      if (!isReadable) return socket.close()
      current = socket
      // Given a string, the socket would first count its bytes, which takes longer than all the rest.
      const read = link.resume((frame) => (typeof frame === 'string' ? socket.send(Buffer.from(frame), { binary: false }) : socket.send(frame)))
      socket.on('message', (data: Buffer<ArrayBuffer>, isBinary) => {
        try {
          if (!isBinary && data.length > MAX_TEXT_BYTES) throw new RangeError('The message is too long')
          read(isBinary ? data : data.toString())
        } catch (error) {
          console.error('[bridge] a page sent a message that cannot be read', error)
          isReadable = false
          socket.close()
        }
      })
      socket.on('error', () => {
        isReadable = false
        socket.terminate()
      })
    },
    async heardOut(limitMs) {
      if (!current || current.readyState === current.CLOSED) return
      await withinTime(limitMs, new Promise<void>((resolve) => void current!.once('close', () => resolve())), undefined)
      current.terminate()
    },
  }
  return connection
}
