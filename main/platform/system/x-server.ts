/**
 * Asks the X server, which holds the windows of many Linux desktops, about them, and tells it which window belongs to which. The
 * host speaks the server's own language, because no program that all of these desktops have could tell it that.
 */
import { readFile } from 'node:fs/promises'
import { connect, type Socket } from 'node:net'
import { homedir, hostname } from 'node:os'
import path from 'node:path'

export type XServer = {
  /** What the server holds of a window under this name, as numbers. Without a window, what it holds of the whole desktop. */
  read(name: string, window?: number): Promise<readonly number[]>
  /** Keeps a window in front of its owner from now on. */
  setOwner(window: number, owner: number): void
  close(): void
}

const COOKIE_KIND = 'MIT-MAGIC-COOKIE-1'

/** The secret with which the programs of this session are let in. Many servers need none for their own user. */
async function readCookie(display: string): Promise<Buffer> {
  const bytes = await readFile(process.env.XAUTHORITY || path.join(homedir(), '.Xauthority')).catch(() => Buffer.alloc(0))
  let at = 0
  const field = () => {
    const start = at + 2
    at = start + bytes.readUInt16BE(at)
    return bytes.subarray(start, at)
  }
  while (at < bytes.length) {
    at += 2
    const [host, number, kind, cookie] = [String(field()), String(field()), String(field()), field()]
    if (['', hostname()].includes(host) && ['', display].includes(number) && kind === COOKIE_KIND) return cookie
  }
  return Buffer.alloc(0)
}

/** Texts take a multiple of four bytes. */
const padded = (bytes: Buffer) => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)])

const numbers = (...values: readonly number[]) => Buffer.from(Uint32Array.from(values).buffer)

function greeting(cookie: Buffer): Buffer {
  const kind = Buffer.from(cookie.length > 0 ? COOKIE_KIND : '')
  const head = Uint16Array.of('l'.charCodeAt(0), 11, 0, kind.length, cookie.length, 0)
  return Buffer.concat([Buffer.from(head.buffer), padded(kind), padded(cookie)])
}

/** The greeting's answer holds the maker's name and a list of picture formats before the first screen, which begins with its desktop. */
const desktopIn = (answer: Buffer) => answer.readUInt32LE(40 + ((answer.readUInt16LE(24) + 3) & ~3) + 8 * answer.readUInt8(29))

/** Answers the next bytes of the connection, once as many have come. Fails when it ends. */
function readerOf(socket: Socket): (length: number) => Promise<Buffer> {
  const chunks = socket[Symbol.asyncIterator]()
  let received = Buffer.alloc(0)
  return async (length) => {
    while (received.length < length) {
      const { value, done } = (await chunks.next()) as IteratorResult<Buffer, undefined>
      if (done) throw new Error('The X server has hung up')
      received = Buffer.concat([received, value])
    }
    const bytes = received.subarray(0, length)
    received = received.subarray(length)
    return bytes
  }
}

const INTERN_ATOM = 16
const CHANGE_PROPERTY = 18
const GET_PROPERTY = 20
const WM_TRANSIENT_FOR = 68
const TYPE_WINDOW = 33
const MOST_NUMBERS = 1024

/** Fails where there is no X server, or none that lets the program in. Only one question may be open at a time. */
export async function connectToX(): Promise<XServer> {
  const [, host, display] = /^(.*):(\d+)/.exec(process.env.DISPLAY ?? '') ?? []
  if (display === undefined) throw new Error('There is no X server')
  const socket = host ? connect(6000 + Number(display), host) : connect(`/tmp/.X11-unix/X${display}`)
  const take = readerOf(socket)
  socket.write(greeting(await readCookie(display)))
  const start = await take(8)
  const rest = await take(4 * start.readUInt16LE(6))
  if (start[0] !== 1) throw new Error('The X server does not let the program in')
  const desktop = desktopIn(Buffer.concat([start, rest]))

  let sent = 0
  function send(code: number, detail: number, body: Buffer): void {
    const head = Buffer.from([code, detail, 0, 0])
    head.writeUInt16LE(1 + body.length / 4, 2)
    socket.write(Buffer.concat([head, body]))
    sent = (sent + 1) & 0xffff
  }

  /** The answer to what was sent last. Undefined if the server refuses it, because the window has closed meanwhile. */
  async function answer(): Promise<Buffer | undefined> {
    for (;;) {
      const head = await take(32)
      const isAnswer = head[0] === 1
      const message = isAnswer ? Buffer.concat([head, await take(4 * head.readUInt32LE(4))]) : head
      if (head.readUInt16LE(2) === sent) return isAnswer ? message : undefined
    }
  }

  async function idOf(name: string): Promise<number> {
    send(INTERN_ATOM, 0, Buffer.concat([numbers(name.length), padded(Buffer.from(name))]))
    return (await answer())?.readUInt32LE(8) ?? 0
  }

  return {
    async read(name, window = desktop) {
      const id = await idOf(name)
      send(GET_PROPERTY, 0, numbers(window, id, 0, 0, MOST_NUMBERS))
      const found = await answer()
      return found?.[1] === 32 ? Array.from({ length: found.readUInt32LE(16) }, (_, index) => found.readUInt32LE(32 + 4 * index)) : []
    },
    setOwner: (window, owner) => send(CHANGE_PROPERTY, 0, numbers(window, WM_TRANSIENT_FOR, TYPE_WINDOW, 32, 1, owner)),
    close: () => void socket.end(),
  }
}
