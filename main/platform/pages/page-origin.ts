/**
 * Serves the pages and their connections to the host. The browser reaches it as its proxy, so the pages keep
 * one origin whatever the port, and nothing that the browser itself wants to send ever leaves the machine.
 * Other programs of this machine can reach the port too: they get nothing without the browser's cookie.
 */
import { randomBytes } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createConnection, type AddressInfo, type Socket } from 'node:net'
import path from 'node:path'
import type { Duplex } from 'node:stream'
import { WebSocketServer, type WebSocket } from 'ws'
import { startFailure } from '../../core/start-failure.ts'
import type { PageSource } from '../browser/first-page.ts'
import { FIRST_ADDRESS, isApplicationPage, PAGE_HOST, PAGE_ORIGIN, pageAddress, pageFile } from '../browser/page-address.ts'
import { connectToRelay, isRelay, RELAY_ORIGIN } from './analytics-relay.ts'
import { createReception } from './reception.ts'

/** The largest message of a page: a whole exported file. */
const MAX_MESSAGE_BYTES = 2 ** 31 - 1

/** How many connections without the browser's cookie may be open. The browser itself opens far fewer at once. */
const MAX_STRANGERS = 256

const TYPES: Readonly<Record<string, string>> = {
  '.css': 'text/css; charset=utf-8',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json; charset=utf-8',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.woff2': 'font/woff2',
}

/** Features for which a browser would ask the user; the pages need none of them. */
const DENIED = [
  'bluetooth', 'camera', 'clipboard-read', 'display-capture', 'geolocation', 'hid', 'idle-detection', 'local-fonts',
  'microphone', 'midi', 'payment', 'serial', 'storage-access', 'usb', 'window-management',
]

/** Takes the connection of the page that knows the secret, its first one or one after a cut; false refuses it. */
type ConnectPage = (secret: string, socket: WebSocket, isAgain: boolean) => boolean

export type PageOrigin = PageSource & {
  /** Lets pages load, which have waited until now. */
  open(connect: ConnectPage): void
  close(): void
}

/**
 * Other programs of this computer could open so many connections that the host can open no more files. So the oldest
 * connection without the browser's cookie is closed when there are too many. A limit on all would keep out the browser.
 */
function limitStrangers(): { arrived(socket: Socket): void; isKnown(socket: Socket): void } {
  const strangers = new Set<Socket>()
  return {
    arrived(socket) {
      strangers.add(socket)
      socket.once('close', () => strangers.delete(socket))
      const [oldest] = strangers
      if (!oldest || strangers.size <= MAX_STRANGERS) return
      // Its end is reported later, and until then many more may arrive.
      strangers.delete(oldest)
      oldest.destroy()
    },
    isKnown: (socket) => void strangers.delete(socket),
  }
}

/** A firewall may keep the connection waiting for ever. */
const REACH_LIMIT_MS = 5000

/** In some containers the port is there, but no way leads to it. The browser would only show an error. */
function canReach(port: number): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = createConnection({ port, host: '127.0.0.1', timeout: REACH_LIMIT_MS })
    const end = (isReached: boolean) => () => {
      socket.destroy()
      resolve(isReached)
    }
    socket.once('connect', end(true)).once('error', end(false)).once('timeout', end(false))
  })
}

/** A program that never hangs up must not keep its connection. */
function hangUp(socket: Duplex): void {
  socket.on('error', () => {})
  socket.end('HTTP/1.1 403 Forbidden\r\n\r\n', () => socket.destroy())
}

function securityHeaders(): Record<string, string> {
  const policy = [
    "default-src 'none'",
    // The image codecs are WebAssembly.
    "script-src 'self' 'wasm-unsafe-eval'",
    "worker-src 'self' blob:",
    "style-src 'self' 'unsafe-inline'",
    "img-src 'self' blob: data:",
    "media-src 'self' blob:",
    "font-src 'self' data:",
    `connect-src 'self' ws://${PAGE_HOST} blob: data: ${RELAY_ORIGIN}`,
    "frame-src 'self' blob:",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'self'",
  ]
  return {
    'Content-Security-Policy': policy.join('; '),
    'Cross-Origin-Resource-Policy': 'same-origin',
    'Permissions-Policy': DENIED.map((feature) => `${feature}=()`).join(', '),
    'Referrer-Policy': 'no-referrer',
    'X-Content-Type-Options': 'nosniff',
  }
}

export async function startPageOrigin(pagesFolder: string): Promise<PageOrigin> {
  const cookie = { name: 'orvelle', value: randomBytes(24).toString('hex') }
  const headers = securityHeaders()
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: MAX_MESSAGE_BYTES })

  const strangers = limitStrangers()

  const reception = createReception()
  let letIn: () => void
  const opened = new Promise<void>((resolve) => (letIn = resolve))
  let connectPage: ConnectPage = () => false

  const isOurBrowser = ({ socket, headers: { host, origin, cookie: sent = '' } }: IncomingMessage) => {
    if (!sent.split('; ').includes(`${cookie.name}=${cookie.value}`)) return false
    strangers.isKnown(socket)
    return host === PAGE_HOST && (origin === undefined || origin === PAGE_ORIGIN)
  }

  const refuse = (response: ServerResponse, status: number, text: string) => {
    response.writeHead(status, text, { 'Content-Length': 0 }).end()
  }

  async function servePage(request: IncomingMessage, response: ServerResponse): Promise<void> {
    // The browser takes the host for its proxy, and a proxy is asked with the full address.
    const address = request.url?.startsWith('/') ? PAGE_ORIGIN + request.url : (request.url ?? '')
    // The browser comes here before it can have the cookie. Another program is sent on as well, and then refused.
    if (address === FIRST_ADDRESS && request.headers.host === PAGE_HOST) {
      await reception.asked()
      return void response.writeHead(302, { Location: pageAddress(''), 'Content-Length': 0 }).end()
    }
    if (!isOurBrowser(request)) return refuse(response, 403, 'Forbidden')
    if (isApplicationPage(address)) reception.arrived()
    const file = pageFile(address, pagesFolder)
    const content = file && (await readFile(file).catch(() => undefined))
    // The file has been read before this wait, so that the first page is sent as soon as the host is open.
    await opened
    if (!content) return refuse(response, 404, 'Not Found')
    response.writeHead(200, {
      ...headers,
      'Content-Type': TYPES[path.extname(file)] ?? 'application/octet-stream',
      'Content-Length': content.length,
      // The build names these files after their content.
      'Cache-Control': path.basename(path.dirname(file)) === 'assets' ? 'max-age=31536000, immutable' : 'no-cache',
    }).end(content)
  }

  const server = createServer((request, response) => void servePage(request, response))
  server.on('connection', strangers.arrived)

  server.on('upgrade', (request, socket, head) => {
    const [, secret, again] = /^\/bridge\?(\w+)(&again)?$/.exec(request.url ?? '') ?? []
    // Browsers always name the origin of a WebSocket.
    if (!secret || !request.headers.origin || !isOurBrowser(request)) return hangUp(socket)
    sockets.handleUpgrade(request, socket, head, (webSocket) => {
      if (!connectPage(secret, webSocket, again !== undefined)) webSocket.close()
    })
  })

  // A browser with a proxy asks for a tunnel for each WebSocket, also for those of the pages. The only tunnel that leads out
  // of this computer is that to the analytics relay.
  const tunnels = new WeakSet<Socket>()
  server.on('connect', (request, client: Socket, head) => {
    // Tunnels through tunnels could be nested without end.
    if (tunnels.has(client)) return hangUp(client)
    tunnels.add(client)
    if (isRelay(request.url)) return connectToRelay(client, head)
    if (request.url !== `${PAGE_HOST}:80`) return hangUp(client)
    client.on('error', () => client.destroy())
    client.write('HTTP/1.1 200 OK\r\n\r\n')
    if (head.length > 0) client.unshift(head)
    server.emit('connection', client)
  })

  const isListening = await new Promise<boolean>((resolve) => {
    server.once('error', () => resolve(false))
    server.listen(0, '127.0.0.1', () => resolve(true))
  })
  const port = isListening ? (server.address() as AddressInfo).port : undefined
  if (!port || !(await canReach(port))) throw await startFailure('noLoopback')
  return {
    port,
    cookie,
    expectBrowser: reception.expectBrowser,
    open(connect) {
      connectPage = connect
      letIn()
    },
    close() {
      sockets.close()
      server.close()
      server.closeAllConnections()
    },
  }
}
