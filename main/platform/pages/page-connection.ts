/** The host's end of a page's WebSocket. */
import type { WebSocket } from 'ws'
import { createMessageReader, encodeMessage, type ToHost, type ToPage } from '#bridge/wire.ts'

/** The longest text of a message. The headers of a whole series need a third of it, and parsing a longer text would hold up all windows. */
const MAX_TEXT_BYTES = 64 * 1024 * 1024

/** Sends a message to the page. Answers false when the page has gone. */
export function sendMessage(socket: WebSocket, message: ToPage): boolean {
  if (socket.readyState !== socket.OPEN) return false
  for (const frame of encodeMessage(message)) {
    // Given a string, the socket would first count its bytes, which takes longer than all the rest.
    if (typeof frame === 'string') socket.send(Buffer.from(frame), { binary: false })
    else socket.send(frame)
  }
  return true
}

/** The answer goes to the page that asked, even if the window has loaded another one since. */
export async function answer(socket: WebSocket, id: number, work: () => Promise<unknown>): Promise<void> {
  try {
    sendMessage(socket, { kind: 'reply', id, value: await work() })
  } catch (error) {
    sendMessage(socket, { kind: 'refusal', id, message: error instanceof Error ? error.message : String(error) })
  }
}

/** Settles when the page has gone and each of its messages has been received. */
export async function hasEnded(socket: WebSocket): Promise<void> {
  if (socket.readyState !== socket.CLOSED) await new Promise<void>((resolve) => void socket.once('close', () => resolve()))
}

export function listen(socket: WebSocket, receive: (message: ToHost) => void): void {
  const read = createMessageReader(receive)
  socket.on('message', (data: Buffer<ArrayBuffer>, isBinary) => {
    try {
      if (!isBinary && data.length > MAX_TEXT_BYTES) throw new RangeError('The message is too long')
      read(isBinary ? data : data.toString())
    } catch (error) {
      console.error('[bridge] a page sent a message that cannot be read', error)
      socket.close()
    }
  })
  socket.on('error', () => socket.terminate())
}
