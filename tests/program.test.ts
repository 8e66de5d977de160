/** The program as a whole: what other programs and hostile pages can reach, a second start, a normal end and a crash. */
import { createSocket } from 'node:dgram'
import { readdirSync, readFileSync } from 'node:fs'
import { access, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import { lockAlone } from '../main/core/process-lock.ts'
import { connectTo, crashPage, eventually, spawnProgram, startProgram, type RunningProgram } from './start-program.ts'

/** The command lines of the browser processes that work on this user-data folder. */
function browserProcesses(userData: string): string[] {
  const commandLine = (id: string) => {
    try {
      return readFileSync(`/proc/${id}/cmdline`, 'utf8').replaceAll('\0', ' ')
    } catch {
      return ''
    }
  }
  return readdirSync('/proc').filter((name) => /^\d+$/.test(name)).map(commandLine).filter((line) => line.includes(`--user-data-dir=${userData}`))
}

const pagesOf = ({ browser }: RunningProgram) => browser.contexts()[0]!.pages()

/** Closes the window as a user does with its own button, so that the page may ask first. */
async function closeWindow(page: Page): Promise<void> {
  // Without a listener Playwright would answer the browser's question in place of the host.
  page.on('dialog', () => {})
  await page.close({ runBeforeUnload: true })
}

let folder: string
beforeEach(async () => void (folder = await mkdtemp(path.join(tmpdir(), 'orvelle-program-'))))
afterEach(() => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }))

describe('a running program', () => {
  let program: RunningProgram
  beforeAll(async () => void (program = await startProgram()))
  afterAll(() => program.close())

  test('gives other programs of the machine nothing', async () => {
    const port = Number(browserProcesses(program.userData).join().match(/--proxy-server=127\.0\.0\.1:(\d+)/)?.[1])
    const [stored] = await program.browser.contexts()[0]!.cookies()
    const cookie = `${stored?.name}=${stored?.value}`
    const ours = { host: 'orvelle.localhost', cookie }
    const statusOf = (address: string, headers: Readonly<Record<string, string>>) =>
      new Promise((resolve, reject) => {
        const asked = request({ host: '127.0.0.1', port, path: address, headers }, (response) => resolve(response.resume().statusCode))
        asked.on('error', reject).end()
      })
    const index = 'http://orvelle.localhost/index.html'
    const upgrade = { connection: 'Upgrade', upgrade: 'websocket', origin: 'http://orvelle.localhost' }

    expect(await statusOf(index, ours)).toBe(200)
    expect(await statusOf('/index.html', {})).toBe(403)
    expect(await statusOf(index, { host: ours.host })).toBe(403)
    expect(await statusOf(index, { ...ours, cookie: `${cookie}x` })).toBe(403)
    expect(await statusOf('/index.html', { host: `127.0.0.1:${port}`, cookie })).toBe(403)
    expect(await statusOf(index, { ...ours, origin: 'http://evil.example' })).toBe(403)
    expect(await statusOf('/bridge', { ...upgrade, host: ours.host })).toBe(403)
    expect(await statusOf('http://orvelle.localhost/..%2f..%2fpackage.json', ours)).toBe(404)

    const tunnelTo = (target: string) =>
      new Promise((resolve) => {
        const socket = connect(port, '127.0.0.1', () => socket.write(`CONNECT ${target} HTTP/1.1\r\nHost: ${target}\r\n\r\n`))
        socket.once('data', (data) => resolve(data.toString().split(' ')[1]))
      })
    expect(await tunnelTo('127.0.0.1:22')).toBe('403')
    expect(await tunnelTo('example.com:443')).toBe('403')
  })

  test('stores nothing of what the user types', async () => {
    const { page, userData } = program
    await page.evaluate(() => document.body.append(Object.assign(document.createElement('input'), { id: 'name' })))
    await page.locator('#name').fill('Doe^Jane')
    // When a field disappears and a request follows, the browser takes that for a form that has been sent, and stores its texts.
    await page.evaluate(async () => {
      document.querySelector('#name')!.remove()
      await (await fetch('/icon.svg')).text()
    })
    await page.waitForTimeout(1500)
    expect(await readFile(path.join(userData, 'browser/Default/Web Data'), 'latin1')).not.toContain('Jane')
  })

  test('keeps its pages to themselves', async () => {
    const { page, userData } = program
    const outcome = await page.evaluate(async () => ({
      outside: await fetch('https://example.com/').then(() => 'reached', () => 'refused'),
      notifications: await Notification.requestPermission(),
    }))
    expect(outcome).toEqual({ outside: 'refused', notifications: 'denied' })

    await page.evaluate(() => void window.open('/index.html#/mpr'))
    await page.evaluate(() => void (location.href = 'http://example.com/'))
    await page.waitForTimeout(500)
    expect(pagesOf(program).map((each) => each.url())).toEqual(['http://orvelle.localhost/index.html'])
    // A page that tries to go elsewhere must not count as a user who closes the window.
    expect(JSON.parse(await readFile(path.join(userData, 'session-marker.json'), 'utf8'))).toMatchObject({ phase: 'running' })
  })

  test('lets no page call out past the host', async () => {
    const outside = createSocket('udp4')
    const heard: number[] = []
    outside.on('message', ({ length }) => heard.push(length))
    await new Promise<void>((resolve) => outside.bind(0, '127.0.0.1', resolve))
    await program.page.evaluate(async (port) => {
      const servers = [{ urls: `stun:127.0.0.1:${port}` }, { urls: `turn:127.0.0.1:${port}`, username: 'Doe^Jane', credential: 'x' }]
      const call = new RTCPeerConnection({ iceServers: servers })
      call.createDataChannel('out')
      await call.setLocalDescription(await call.createOffer())
      await new Promise((resolve) => setTimeout(resolve, 1000))
      call.close()
    }, outside.address().port)
    outside.close()
    expect(heard).toEqual([])
  })

  test('grants a dropped file by its real path, also when others are dropped at the same time, and no made-up file', async () => {
    const { page } = program
    const file = path.join(folder, 'Şema é.dcm')
    await writeFile(file, 'x')
    await page.evaluate(() => document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'chosen' })))
    const session = await page.context().newCDPSession(page)
    const { root } = await session.send('DOM.getDocument')
    const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector: '#chosen' })
    await session.send('DOM.setFileInputFiles', { nodeId, files: [file] })
    const grants = await page.evaluate(async () => {
      const files = [...document.querySelector<HTMLInputElement>('#chosen')!.files!]
      const drops: ReturnType<typeof vexa.grantDroppedFiles>[] = []
      for (let count = 0; count < 20; count++) {
        drops.push(vexa.grantDroppedFiles([...files, ...files, new File(['x'], '/etc/passwd')]))
        await new Promise((resolve) => setTimeout(resolve))
      }
      return Promise.all(drops)
    })
    expect(grants).toEqual(Array.from({ length: 20 }, () => [{ path: file, kind: 'file' }]))
  })

  test('opens a further window when it is started again, and ends with the last one', async () => {
    const { page, userData, ended } = program
    expect(await spawnProgram({ userData, path: folder }).ended()).toBe(0)
    const second = await eventually('the second window', () => pagesOf(program).find((each) => each !== page))
    await second.waitForLoadState()
    await closeWindow(second)
    await eventually('one window to be left', () => pagesOf(program).length === 1)
    await closeWindow(page)
    expect(await ended()).toBe(0)
    // The marker that tells the next run of a crash has been removed.
    await expect(access(path.join(userData, 'session-marker.json'))).rejects.toThrow('ENOENT')
  })
})

test('twelve starts at once leave one program', async () => {
  let running = Array.from({ length: 12 }, () => spawnProgram({ userData: folder }))
  await eventually('eleven to end', () => {
    running = running.filter(({ child }) => child.exitCode === null)
    return running.length === 1
  })
  const [last] = running
  await eventually('the browser', () => browserProcesses(folder).filter((line) => line.includes('--app=')).length === 1)
  last!.child.kill()
  await last!.ended()
})

test('a window that is closed while the program starts ends it without a word', async () => {
  const { ended, output } = spawnProgram({ userData: folder })
  const browser = await connectTo(folder)
  const page = await eventually('the window', () => browser.contexts()[0]!.pages()[0])
  const session = await browser.newBrowserCDPSession()
  const { targetInfos } = await session.send('Target.getTargets')
  await session.send('Target.closeTarget', { targetId: targetInfos.find(({ type }) => type === 'page')!.targetId })
  expect([await ended(), page.isClosed()], output()).toEqual([0, true])
  expect(output()).not.toMatch(/policy|Session/)
  await eventually('the browser to end', () => browserProcesses(folder).length === 0)
})

test('what is being saved when the program ends is saved', async () => {
  const { page, processId, ended } = await startProgram({ userData: folder })
  const store = path.join(folder, 'volume-measurements')
  // Until the page is connected, the host cannot know that it has something to say.
  await page.evaluate(() => vexa.volumeMeasure.apply('1.2.3', { type: 'setRemember', remember: true }))
  // The program itself holds it for a moment when it starts.
  const letGo = await eventually('the lock', () => lockAlone(store))
  await page.evaluate(() => void vexa.volumeMeasure.apply('1.2.3', { type: 'setRemember', remember: false }))
  process.kill(processId)
  await eventually('the browser to end', () => browserProcesses(folder).length === 0)
  await letGo()
  expect(await ended()).toBe(0)
  const [file = ''] = readdirSync(store)
  expect(JSON.parse(readFileSync(path.join(store, file), 'utf8'))).toMatchObject({ remember: false })
})

test('a program whose output nobody reads any more goes on quietly', async () => {
  const { child, ended } = spawnProgram({ userData: folder })
  try {
    const browser = await connectTo(folder)
    const page = await eventually('the window', () => browser.contexts()[0]!.pages()[0])
    await page.waitForFunction(() => 'vexa' in globalThis)
    for (const output of [child.stdout, child.stderr]) output.destroy()
    await page.evaluate(() => console.error('Nobody reads this'))
    const ticksUsed = () => Number(readFileSync(`/proc/${child.pid}/stat`, 'utf8').split(' ')[13])
    // The start itself may still be going on.
    await eventually('the host to rest', async () => {
      const before = ticksUsed()
      await delay(1500)
      return ticksUsed() - before < 15
    })
  } finally {
    child.kill()
    await ended()
  }
})

test('the browser keeps no history, since the titles of windows name patients', async () => {
  const { close } = await startProgram({ userData: folder })
  await close()
  expect(readFileSync(path.join(folder, 'browser/Default/History')).includes('orvelle')).toBe(false)
})

test('a killed program leaves no browser behind and can be started again', async () => {
  const killed = await startProgram({ userData: folder })
  process.kill(killed.processId, 'SIGKILL')
  const next = await startProgram({ userData: folder })
  expect(browserProcesses(folder).filter((line) => line.includes('--app='))).toHaveLength(1)
  await next.close()
  await eventually('the browser to end', () => browserProcesses(folder).length === 0)
})

test('the next start knows of a browser that has crashed', async () => {
  const { browser, ended } = await startProgram({ userData: folder })
  const session = await browser.newBrowserCDPSession()
  void session.send('Browser.crash').catch(() => {})
  await ended()
  expect(JSON.parse(await readFile(path.join(folder, 'session-marker.json'), 'utf8'))).toMatchObject({ phase: 'running' })
})

test('a crashed page brings a message and comes back', async () => {
  const program = await startProgram()
  await crashPage(program, program.page)
  // The browser's report holds the page's memory. It must lie in this folder, which is removed at the end of the run.
  await eventually('the report', () => readdirSync(path.join(program.userData, 'browser/crashes/pending')).length > 0)
  await program.close()
})

test('a page that cannot be loaded leaves a line that says why', async () => {
  const { page, output, close } = await startProgram()
  const session = await page.context().newCDPSession(page)
  session.on('Fetch.requestPaused', ({ requestId }) => void session.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionRefused' }).catch(() => {}))
  await session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }] })
  await page.evaluate(() => location.reload()).catch(() => {})
  await eventually('the line', () => /\[did-fail-load\] ERR_CONNECTION_REFUSED, .+, http:\/\/orvelle.localhost\/index.html/.test(output()))
  await close()
})
