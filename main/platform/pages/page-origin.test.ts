/** Every program of the computer can connect to the port, so the host has to close connections that are not the browser's. */
import { once } from 'node:events'
import { connect } from 'node:net'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { startPageOrigin, type PageOrigin } from './page-origin.ts'

let origin: PageOrigin
beforeAll(async () => void (origin = await startPageOrigin('/nowhere')))
afterAll(() => origin.close())

const upgrade = (target: string) => `GET ${target} HTTP/1.1\r\nHost: orvelle.localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n`

const TUNNEL = 'CONNECT orvelle.localhost:80 HTTP/1.1\r\nHost: orvelle.localhost:80\r\n\r\n'

/** Answers what a program receives that never closes its connection. It goes on writing until the host has closed it. */
async function askAndStay(request: string): Promise<string> {
  let heard = ''
  let isGone = false
  const socket = connect({ port: origin.port, host: '127.0.0.1', allowHalfOpen: true })
  socket.on('data', (data) => void (heard += data)).on('error', () => {}).on('close', () => (isGone = true))
  socket.write(request)
  await vi.waitFor(async () => {
    socket.write('x')
    expect(isGone, heard).toBe(true)
  }, 3000).finally(() => socket.destroy())
  return heard
}

it.each([
  ['an address that is none', upgrade('//')],
  ['a connection without the cookie', upgrade('/bridge?secret')],
  ['a tunnel through a tunnel', `${TUNNEL}${TUNNEL}`],
  ['a tunnel to elsewhere', 'CONNECT 127.0.0.1:22 HTTP/1.1\r\nHost: 127.0.0.1:22\r\n\r\n'],
])('refuses %s and is done with it', async (_, request) => {
  const complain = vi.fn()
  process.on('uncaughtException', complain)
  expect(await askAndStay(request)).toContain('HTTP/1.1 403 Forbidden')
  await delay(20)
  process.off('uncaughtException', complain)
  expect(complain).not.toHaveBeenCalled()
})

const COOKIE = () => `Cookie: ${origin.cookie.name}=${origin.cookie.value}\r\n`

/** Asks as the browser does that has just started. Answers what comes back. */
async function ask(target: string, headers = ''): Promise<string> {
  const browser = connect(origin.port, '127.0.0.1')
  browser.write(`GET ${target} HTTP/1.1\r\nHost: orvelle.localhost\r\n${headers}\r\n`)
  const [answer] = await once(browser, 'data')
  browser.destroy()
  return String(answer)
}

it('sends the browser on once it can have the cookie, and takes nobody without it for the browser', async () => {
  const { asked, sendOn } = origin.expectBrowser()
  const answered = ask('/')
  await asked
  expect(await Promise.race([answered, delay(50, 'nothing')])).toBe('nothing')
  const arrived = sendOn()
  expect(await answered).toContain('Location: http://orvelle.localhost/index.html')
  expect(await ask('/index.html')).toContain('403 Forbidden')
  expect(await Promise.race([arrived, delay(50, 'nothing')])).toBe('nothing')
  const page = ask('/index.html', COOKIE())
  await arrived
  // The page waits until the host is open.
  expect(await Promise.race([page, delay(50, 'nothing')])).toBe('nothing')
  origin.open(() => true)
  expect(await page).toContain('404 Not Found')
})

it('leaves room for the host’s files, and hears the browser, however many others hold connections', async () => {
  let open = 400
  const sockets = Array.from({ length: open }, () => connect(origin.port, '127.0.0.1').on('error', () => {}).on('close', () => open--).resume())
  try {
    await vi.waitFor(() => expect(open).toBeLessThan(300), 5000)
    const browser = connect(origin.port, '127.0.0.1')
    sockets.push(browser)
    browser.write(`GET /none HTTP/1.1\r\nHost: orvelle.localhost\r\n${COOKIE()}\r\n`)
    const [answer] = await once(browser, 'data')
    expect(String(answer)).toContain('404 Not Found')
  } finally {
    for (const socket of sockets) socket.destroy()
  }
})
