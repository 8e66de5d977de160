/**
 * Sleep and shutdown, as the login service of Linux announces them on the system's message bus. Other systems
 * tell only programs with a window of their own.
 */
import { connect } from 'node:net'

type PowerNotice = 'suspend' | 'resume' | 'shutdown'

const BUS_SOCKET = '/run/dbus/system_bus_socket'
const LOGIN_SIGNALS = "type='signal',sender='org.freedesktop.login1',interface='org.freedesktop.login1.Manager'"
const HEADER_BYTES = 16

const align = (offset: number, to: number) => Math.ceil(offset / to) * to
const uint32 = (value: number) => {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(value)
  return bytes
}
const text = (value: string) => Buffer.concat([uint32(Buffer.byteLength(value)), Buffer.from(`${value}\0`)])
const padded = (bytes: Buffer) => Buffer.concat([bytes, Buffer.alloc(align(bytes.length, 8) - bytes.length)])

/** A call of the bus itself, with at most one text as its argument. */
function busCall(serial: number, member: string, argument?: string): Buffer {
  const field = (code: number, type: string, value: Buffer) => Buffer.concat([Buffer.from([code, type.length, ...Buffer.from(type), 0]), value])
  const fields = [
    field(1, 'o', text('/org/freedesktop/DBus')),
    field(2, 's', text('org.freedesktop.DBus')),
    field(3, 's', text(member)),
    field(6, 's', text('org.freedesktop.DBus')),
    ...(argument === undefined ? [] : [field(8, 'g', Buffer.from([1, ...Buffer.from('s'), 0]))]),
  ]
  const last = fields.pop() as Buffer
  const header = Buffer.concat([...fields.map(padded), last])
  const body = argument === undefined ? Buffer.alloc(0) : text(argument)
  // Little endian, a method call, no flags, version 1.
  const start = Buffer.concat([Buffer.from('l\x01\0\x01', 'latin1'), uint32(body.length), uint32(serial), uint32(header.length)])
  return Buffer.concat([padded(Buffer.concat([start, header])), body])
}

function noticeIn(message: Buffer, bodyLength: number): PowerNotice | undefined {
  const isStarting = bodyLength >= 4 && message.readUInt32LE(message.length - bodyLength) === 1
  if (message.includes('PrepareForSleep')) return isStarting ? 'suspend' : 'resume'
  return message.includes('PrepareForShutdown') && isStarting ? 'shutdown' : undefined
}

export function watchPower(callback: (notice: PowerNotice) => void, busSocket = BUS_SOCKET): void {
  if (process.platform !== 'linux') return
  const bus = connect(busSocket)
  // A system without this bus or service simply has no notices.
  bus.on('error', () => bus.destroy())
  bus.unref()
  bus.write(`\0AUTH EXTERNAL ${Buffer.from(String(process.getuid?.())).toString('hex')}\r\n`)
  bus.once('data', (answer) => {
    if (!answer.toString().startsWith('OK')) return bus.destroy()
    bus.write(Buffer.concat([Buffer.from('BEGIN\r\n'), busCall(1, 'Hello'), busCall(2, 'AddMatch', LOGIN_SIGNALS)]))
    let received = Buffer.alloc(0)
    bus.on('data', (chunk) => {
      received = Buffer.concat([received, chunk])
      while (received.length >= HEADER_BYTES) {
        const bodyLength = received.readUInt32LE(4)
        const end = align(HEADER_BYTES + received.readUInt32LE(12), 8) + bodyLength
        if (received.length < end) return
        const notice = noticeIn(received.subarray(0, end), bodyLength)
        received = received.subarray(end)
        if (notice) callback(notice)
      }
    })
  })
}
