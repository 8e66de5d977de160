import { execFileSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { connectTo, eventually, spawnProgram, startProgram, type RunningProgram } from './start-program.ts'

/** The command lines of the browser processes that work on this user-data folder. */
function browserProcesses(userData: string): string[] {
  const lines = execFileSync('ps', ['-axww', '-o', 'args='], { encoding: 'utf8' }).split('\n')
  return lines.filter((line) => line.includes(`--user-data-dir=${userData}`))
}

let folder: string
let program: RunningProgram | undefined
beforeEach(async () => void (folder = await mkdtemp(path.join(tmpdir(), 'orvelle-program-'))))
afterEach(async () => {
  await program?.close()
  program = undefined
  await rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
})

const mainPages = () => program!.browser.contexts()[0]!.pages().filter((page) => page.url().endsWith('/index.html'))

test('other programs of the machine get nothing from the port of the pages', async () => {
  program = await startProgram()
  const port = Number(browserProcesses(program.userData).join().match(/--proxy-server=127\.0\.0\.1:(\d+)/)?.[1])
  const ownAddress = 'http://orvelle.localhost/index.html'
  const cookies = await program.browser.contexts()[0]!.cookies()
  const cookie = `${cookies[0]?.name}=${cookies[0]?.value}`
  const statusOf = (address: string, headers: Record<string, string>) =>
    new Promise((resolve, reject) => {
      request({ host: '127.0.0.1', port, path: address, headers }, (response) => resolve(response.resume().statusCode)).on('error', reject).end()
    })
  const ownHost = { host: 'orvelle.localhost' }

  expect(await statusOf(ownAddress, { ...ownHost, cookie })).toBe(200)
  expect(await statusOf('/index.html', {})).toBe(403)
  expect(await statusOf(ownAddress, ownHost)).toBe(403)
  expect(await statusOf(ownAddress, { ...ownHost, cookie: `${cookie}x` })).toBe(403)
  expect(await statusOf('/index.html', { host: `127.0.0.1:${port}`, cookie })).toBe(403)
  expect(await statusOf(ownAddress, { ...ownHost, cookie, origin: 'http://evil.example' })).toBe(403)
  expect(await statusOf('http://example.com/', {})).toBe(403)
  expect(await statusOf('http://orvelle.localhost/%2e%2e/%2e%2e/package.json', { ...ownHost, cookie })).toBe(404)
  expect(await statusOf('/bridge', { ...ownHost, connection: 'Upgrade', upgrade: 'websocket', origin: 'http://orvelle.localhost' })).toBe(403)

  const tunnelTo = (target: string) =>
    new Promise((resolve) => {
      const socket = connect(port, '127.0.0.1', () => socket.write(`CONNECT ${target} HTTP/1.1\r\nHost: ${target}\r\n\r\n`))
      socket.once('data', (data) => resolve(data.toString().split(' ')[1]))
    })
  expect(await tunnelTo('127.0.0.1:22')).toBe('403')
  expect(await tunnelTo('example.com:443')).toBe('403')
})

test('pages reach nothing outside and open no windows of their own', async () => {
  program = await startProgram()
  const { page } = program
  const outcome = await page.evaluate(async () => ({
    outside: await fetch('https://example.com/').then(() => 'reached', () => 'refused'),
    isolated: crossOriginIsolated,
    noteworthy: await Notification.requestPermission(),
  }))
  expect(outcome).toEqual({ outside: 'refused', isolated: true, noteworthy: 'denied' })
  await page.evaluate(() => void window.open('/index.html#/mpr'))
  await page.evaluate(() => void (location.href = 'http://example.com/'))
  await page.waitForTimeout(500)
  expect(program.browser.contexts()[0]!.pages().map((each) => each.url())).toEqual(['http://orvelle.localhost/index.html'])
})

test('a dropped file is granted by its real path, a made-up file is not', async () => {
  program = await startProgram()
  const file = path.join(folder, 'Şema é.dcm')
  await writeFile(file, 'x')
  await program.page.evaluate(() => {
    document.body.append(Object.assign(document.createElement('input'), { type: 'file', id: 'chosen' }))
  })
  const session = await program.page.context().newCDPSession(program.page)
  const { root } = await session.send('DOM.getDocument')
  const { nodeId } = await session.send('DOM.querySelector', { nodeId: root.nodeId, selector: '#chosen' })
  await session.send('DOM.setFileInputFiles', { nodeId, files: [file] })
  const grants = await program.page.evaluate(async () => {
    const files = [...document.querySelector<HTMLInputElement>('#chosen')!.files!]
    return vexa.grantDroppedFiles([...files, ...files, new File(['x'], '/etc/passwd')])
  })
  expect(grants).toEqual([{ path: file, kind: 'file' }])
})

describe('starting again', () => {
  test('hands the path to the running program', async () => {
    program = await startProgram()
    const second = spawnProgram({ userData: program.userData, path: folder })
    expect(await second.ended).toBe(0)
    const page = await eventually('the second window', () => mainPages().find((each) => each !== program!.page))
    await page.waitForFunction(() => 'vexa' in globalThis)
    // The page's own start may have taken it already.
    expect([folder, undefined]).toContain(await page.evaluate(() => vexa.takePendingShellOpen()))
    expect(mainPages()).toHaveLength(2)
  })

  test('twelve times at once leaves one program', async () => {
    const starts = Array.from({ length: 12 }, () => spawnProgram({ userData: folder }))
    let running = starts
    await eventually('eleven to end', () => {
      running = running.filter(({ child }) => child.exitCode === null)
      return running.length === 1
    })
    expect(browserProcesses(folder).filter((line) => line.includes('--app='))).toHaveLength(1)
    running[0]!.child.kill()
    await running[0]!.ended
  })

  test('works right after the program was killed, which leaves no browser behind', async () => {
    program = await startProgram({ userData: folder })
    process.kill(program.processId, 'SIGKILL')
    await eventually('the browser to end', () => browserProcesses(folder).length === 0, 5000)
    program = await startProgram({ userData: folder })
  })
})

test('a crashed page brings a message and comes back', async () => {
  program = await startProgram()
  const { page } = program
  const session = await page.context().newCDPSession(page)
  void session.send('Page.crash').catch(() => {})
  await eventually('the message', () => program!.output().includes('The viewer stopped unexpectedly.'))
  await program.answerDialog(0)
  const again = await connectTo(program.userData)
  await eventually('the page', () => again.contexts()[0]!.pages()[0]?.evaluate(() => 'vexa' in globalThis).catch(() => false))
})
