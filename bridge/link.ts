/**
 * What a page and the host say to each other over one connection after the other, with nothing lost and nothing heard twice. Browsers cut
 * all connections when the computer goes to sleep. Each end counts the messages that arrive and says that number, as a text of its own.
 * What the other end has not counted yet is kept, and sent again over the next connection.
 */
import { createMessageReader, encodeMessage, type Frame, type ToHost, type ToPage } from './wire.ts'

type Write = (frame: Frame) => void

export type Link<Sent> = {
  send(message: Sent): void
  /** Goes on over another connection. The answer takes what arrives there, and throws when it makes no message. */
  resume(write: Write): (frame: Frame) => void
}

/** For how long a message may have arrived before the other end is told. */
const CONFIRM_MS = 50

export function createLink<Sent extends ToHost | ToPage, Received extends ToHost | ToPage>(receive: (message: Received) => void): Link<Sent> {
  const unconfirmed: (readonly Frame[])[] = []
  let confirmed = 0
  let arrived = 0
  let connection: Write | undefined
  /** Over this connection, the other end has said what has arrived there. */
  let isResumed = false
  let timer: ReturnType<typeof setTimeout> | undefined

  const write = (frames: readonly Frame[]) => {
    for (const frame of frames) connection?.(frame)
  }

  const confirm = () => {
    timer = undefined
    write([`${arrived}`])
  }

  return {
    send(message) {
      const frames = encodeMessage(message)
      unconfirmed.push(frames)
      if (isResumed) write(frames)
    },
    resume(next) {
      connection = next
      isResumed = false
      confirm()
      const read = createMessageReader<Received>((message) => {
        arrived++
        timer ??= setTimeout(confirm, CONFIRM_MS)
        receive(message)
      })
      return (frame) => {
        // What is left of an earlier connection will come again over this one.
        if (connection !== next) return
        if (typeof frame !== 'string' || frame.startsWith('{')) return read(frame)
        unconfirmed.splice(0, Number(frame) - confirmed)
        confirmed = Number(frame)
        if (isResumed) return
        isResumed = true
        unconfirmed.forEach(write)
      }
    },
  }
}
