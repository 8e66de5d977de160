/** Starts the browser as the program does, but with other pages. */
import { createReadStream } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from 'playwright-core'
import { WebSocketServer } from 'ws'
import { findBrowsers } from '../main/platform/browser/find-browser.ts'
import { FIRST_ADDRESS, PAGE_ORIGIN, pageAddress, pageFile } from '../main/platform/browser/page-address.ts'
import { startBrowser } from '../main/platform/browser/start-browser.ts'
import { connectTo, eventually } from './start-program.ts'

const TYPES: Readonly<Record<string, string>> = { '.html': 'text/html', '.js': 'text/javascript', '.wasm': 'application/wasm' }

type PlainBrowser = {
  readonly page: Page
  /** The time of the start, by `Date.now()`. */
  readonly startedAt: number
  close(): Promise<void>
}

type PlainContent = {
  /** The browser shows the folder's index.html. When absent, it shows an almost empty page. */
  readonly pagesFolder?: string
  /** The answer to each message that a page sends through a WebSocket to "/socket". */
  readonly answer?: Uint8Array
}

export async function startPlainBrowser({ pagesFolder, answer = new Uint8Array() }: PlainContent = {}): Promise<PlainBrowser> {
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false })
  let ask: () => void
  const asked = new Promise<void>((resolve) => (ask = resolve))
  // The browser uses this server as its proxy, and first asks for the address that leads to the program's own page.
  const server = createServer((request, response) => {
    const address = new URL(request.url ?? '', PAGE_ORIGIN)
    if (address.href === FIRST_ADDRESS) {
      ask()
      if (pagesFolder) return response.writeHead(302, { Location: pageAddress('') }).end()
      return response.setHeader('content-type', 'text/html').end('<!doctype html><p>Plain')
    }
    const file = address.pathname === '/file' ? decodeURIComponent(address.search.slice(1)) : pageFile(address.href, pagesFolder ?? '')
    if (!file) return response.writeHead(404).end()
    response.setHeader('content-type', TYPES[path.extname(file)] ?? 'application/octet-stream')
    createReadStream(file).on('error', () => response.writeHead(404).end()).pipe(response)
  })
  server.on('connect', (_request, socket) => {
    socket.on('error', () => {})
    socket.write('HTTP/1.1 200 OK\r\n\r\n')
    server.emit('connection', socket)
  })
  server.on('upgrade', (request, socket, head) => {
    sockets.handleUpgrade(request, socket, head, (webSocket) => webSocket.on('message', () => webSocket.send(answer)))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))

  process.env.ORVELLE_TEST ??= 'headless'
  const userData = await mkdtemp(path.join(tmpdir(), 'orvelle-plain-browser-'))
  const startedAt = Date.now()
  const browser = await startBrowser(findBrowsers(), userData, {
    port: (server.address() as AddressInfo).port,
    cookie: { name: 'plain', value: '' },
    expectBrowser: () => ({ asked, sendOn: async () => {} }),
  })
  const [context] = (await connectTo(userData)).contexts()
  const page = await eventually('the plain page', () => context!.pages()[0])
  return {
    page,
    startedAt,
    async close() {
      browser.kill()
      await browser.ended
      server.close()
      server.closeAllConnections()
      await rm(userData, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
    },
  }
}
