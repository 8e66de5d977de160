/*
 * Runs the update service against a local HTTP server and a temporary program folder, with real
 * archives, keys and signatures. A test puts what the server answers into `answers`, takes the
 * service through check, download and install, and reads the outcome from the messages in `sent`
 * and the files in the program's folder. The end of the process is played by calling `exit`, which
 * holds the work that the service started last has handed over.
 */
import { createHash, generateKeyPairSync } from 'node:crypto'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { signRelease } from './release-signature.ts'
import { PREFLIGHT_RETRY_MS, createUpdateService, type UpdateService } from './update-service.ts'

/** Far more than any step takes, so that no test fails on a busy machine. */
const PATIENCE_MS = 20_000
const FEED = 'https://updates.example/orvelle'
const { publicKey, privateKey } = generateKeyPairSync('ed25519')

let server: Server
let folder: string
let application: string
let answers: Record<string, { body?: Buffer | string; status?: number; headers?: Record<string, string> }>
let sent: [channel: string, payload: unknown][]
let exit: (() => void) | undefined
let isRestart: boolean
let service: UpdateService
/** Starts the service as another copy of the program does, or the next run. */
let start: () => UpdateService

/**
 * Stands for the window that asks, and keeps each message in the order of sending.
 */
const page = { id: 1, send: (channel: string, payload: unknown) => void sent.push([channel, payload]) }
const heard = (channel: string) => sent.filter(([name]) => name === channel).map(([, payload]) => payload)

function zip(files: Record<string, string>): Promise<Buffer> {
  const archive = new ZipFile()
  // The mode marks a regular file that may be executed, without which the unpacked program could
  // not be started on Unix.
  for (const [name, text] of Object.entries(files)) archive.addBuffer(Buffer.from(text), name, { mode: 0o100755 })
  archive.end()
  return buffer(archive.outputStream)
}

/** The archive of a whole program that writes its version into a file when it starts. */
const programOf = (version: string, started = path.join(folder, 'started')) =>
  zip({ program: `#!/bin/sh\necho ${version} > '${started}'\n`, [`versions/${version}/host/put-in-place.js`]: '', [`versions/${version}/pages/index.html`]: version })

/**
 * Announces the archive in a feed that also has a file of notes and, in the release notes, a line
 * that looks like a file's address. Neither may be taken for the archive. A test changes single
 * values to make the feed disagree with what the server holds.
 */
function publish(archive: Buffer, change: { version?: string; sha512?: string; size?: number; url?: string; signature?: string } = {}): void {
  const { version = '2.0.0', url = 'orvelle-2.0.0.zip', size = archive.length } = change
  const sha512 = change.sha512 ?? createHash('sha512').update(archive).digest('base64')
  // Signs the digest as announced, even a wrong one, so that such a release passes as the
  // publisher's and fails only at the checksum. An empty signature stays empty, as `??` replaces
  // only null and undefined.
  const signature = change.signature ?? signRelease(privateKey, version, sha512)
  const feed = [
    `version: ${version}`,
    'files:',
    '  - url: notes.txt',
    '    sha512: x',
    `  - url: '${url}'`,
    `    sha512: ${sha512}`,
    `    size: ${size}`,
    `    signature: ${signature}`,
    'releaseNotes: |',
    '  url: https://elsewhere.example/evil.zip',
  ].join('\n')
  // The feed's name depends on the system, so the same feed answers under each name. The archive
  // keeps its address even when the version is another one.
  for (const name of ['latest.yml', 'latest-mac.yml', 'latest-linux.yml', 'latest-linux-arm64.yml']) answers[`/orvelle/${name}`] = { body: feed }
  answers['/orvelle/orvelle-2.0.0.zip'] = { body: archive }
}

beforeEach(async () => {
  // Keeps the output quiet, and lets the test of the retry wait for a warning.
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
  answers = {}
  sent = []
  isRestart = false
  server = createServer((request, response) => {
    const { body = '', status = 200, headers = {} } = answers[request.url ?? ''] ?? { status: 404 }
    // A HEAD request learns the archive's length without getting its body. A test may override the
    // headers.
    response.writeHead(status, { 'content-length': Buffer.byteLength(body), ...headers })
    response.end(request.method === 'HEAD' ? undefined : body)
  })
  // Port 0 lets the system choose a free port.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening))
  const { port } = server.address() as AddressInfo

  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-update-'))
  application = path.join(folder, 'app')
  await mkdir(application)
  await writeFile(path.join(application, 'program'), 'old')
  // A file that belongs to no release, which an update has to leave alone.
  await writeFile(path.join(application, 'letter.txt'), 'mine')
  start = () => createUpdateService({
    // The service sees only the HTTPS address of the feed, while the request goes to the local
    // server over plain HTTP.
    fetch: (address, init) => fetch(address.replace('https://updates.example', `http://127.0.0.1:${port}`), init),
    feedBase: FEED,
    publicKey: publicKey.export({ format: 'der', type: 'spki' }).toString('base64'),
    currentVersion: '1.0.0',
    applicationFolder: application,
    program: 'program',
    downloadFolder: path.join(folder, 'downloads'),
    // The flag comes first, because the work at exit asks `startsAgain` whether to start the new
    // version.
    quit() {
      isRestart = true
      exit!()
    },
    startsAgain: () => isRestart,
    // Each start replaces the work of the one before, so `exit` belongs to the latest service.
    atExit: (work) => void (exit = work),
  })
  service = start()
})

afterEach(async () => {
  vi.restoreAllMocks()
  // The retry test may fail while its timers are still fake.
  vi.useRealTimers()
  server.close()
  // `close` only stops new connections. Those kept alive by `fetch` would hold the server open.
  server.closeAllConnections()
  await rm(folder, { recursive: true, force: true })
})

/**
 * `check` answers before the archive has been looked for, so its result does not mean that a
 * download can begin. The offer is stored just before the message is sent, so waiting for the
 * message is enough.
 */
async function offered(version = '2.0.0'): Promise<void> {
  expect(await service.check(page)).toMatchObject({ status: 'ok', updateInfo: { version } })
  await vi.waitFor(() => expect(heard('app:updateAvailable').at(-1)).toEqual({ version }), PATIENCE_MS)
}

const inApplication = (name: string) => readFile(path.join(application, name), 'utf8')

it('offers, downloads and installs a release, and starts it', async () => {
  publish(await programOf('2.0.0'))
  expect(await service.download(page)).toEqual({ ok: false, message: 'no_update_offered' })
  expect(await service.install(page)).toEqual({ ok: false, message: 'not_downloaded' })

  await offered()
  expect(await service.download(page)).toEqual({ ok: true })
  expect(heard('app:updateDownloaded')).toEqual([{ version: '2.0.0' }])
  expect(heard('app:updateDownloadProgress').at(-1)).toEqual({ percent: 100 })
  // The download only lays the new version beside the old one. The program's own file is replaced
  // at exit.
  expect(await inApplication('program')).toBe('old')

  // `quit` runs the work at exit within this call, so the files are in place once it resolves.
  expect(await service.install(page)).toEqual({ ok: true })
  expect(await inApplication('versions/2.0.0/pages/index.html')).toBe('2.0.0')
  expect(await inApplication('letter.txt')).toBe('mine')
  // The program in the archive is a shell script, which Windows cannot run.
  if (process.platform !== 'win32') await vi.waitFor(() => expect(existsSync(path.join(folder, 'started'))).toBe(true), PATIENCE_MS)
})

it('neither offers nor fetches again what another run or copy has fetched, but something newer', async () => {
  publish(await programOf('2.0.0'))
  await offered()
  // Has its own offer in memory but shares the program's folder with the first service.
  const second = start()
  await second.check(page)
  await vi.waitFor(() => expect(heard('app:updateAvailable')).toHaveLength(2), PATIENCE_MS)
  expect(await service.download(page)).toEqual({ ok: true })

  sent = []
  // This copy has offered the update before the other one has fetched it.
  answers['/orvelle/orvelle-2.0.0.zip'] = { status: 404 }
  // Succeeds although the archive is gone: the folder already holds 2.0.0, so the offer is no
  // longer newer and nothing is fetched. That is why no progress is heard.
  expect(await second.download(page)).toEqual({ ok: true })
  expect([heard('app:updateDownloaded'), heard('app:updateDownloadProgress')]).toEqual([[{ version: '2.0.0' }], []])
  const next = start()
  expect(await next.check(page)).toEqual({ status: 'ok', updateInfo: null })

  publish(await programOf('3.0.0'), { version: '3.0.0' })
  await offered('3.0.0')
  expect(await service.download(page)).toEqual({ ok: true })
  // This service has downloaded nothing itself. It finds 3.0.0 in the shared folder, and as it was
  // started last, `exit` is its work.
  expect(await next.install(page)).toEqual({ ok: true })
  expect(await inApplication('program')).toContain('3.0.0')
})

// The version stays 2.0.0 while archive, digest and signature change. The download reads the feed
// again, as the digest from the offer would not fit the new archive.
it('takes the archive that is published when the user agrees, not the one that was offered', async () => {
  publish(await zip({ program: 'withdrawn' }))
  await offered()
  publish(await programOf('2.0.0'))
  expect(await service.download(page)).toEqual({ ok: true })
})

it.each([
  ['a wrong digest', { sha512: createHash('sha512').update('other').digest('base64') }, 'checksum'],
  ['no signature', { signature: '' }, 'publisher'],
  ['no program', {}, 'other'],
])('installs nothing with %s, and says so', async (_, change, code) => {
  publish(await zip({ [code === 'other' ? 'readme' : 'program']: 'new' }), change)
  await offered()
  expect(await service.download(page)).toMatchObject({ ok: false })
  expect(heard('app:updateError')).toEqual([expect.objectContaining({ code })])
  expect(await service.install(page)).toEqual({ ok: false, message: 'not_downloaded' })
  // Ends the program without `quit`. Even then nothing may be waiting to be put in place.
  exit!()
  expect(await inApplication('program')).toBe('old')
})

it('never leaves HTTPS or the feed’s site', async () => {
  const archive = await zip({ program: 'new' })
  publish(archive)
  await offered()
  answers['/orvelle/orvelle-2.0.0.zip'] = { status: 302, headers: { location: 'http://updates.example/orvelle/other.zip' } }
  // The archive behind the redirect is the right one on the right host, so only the plain HTTP can
  // be the reason for the refusal.
  answers['/orvelle/other.zip'] = { body: archive }
  expect(await service.download(page)).toMatchObject({ ok: false, message: expect.stringContaining('HTTPS') })

  sent = []
  // Another host, the right host without HTTPS, and an address without a scheme, which would take
  // HTTPS from the feed but leads to another host.
  for (const url of ['https://elsewhere.example/orvelle.zip', 'http://updates.example/orvelle/orvelle-2.0.0.zip', '//elsewhere.example/x.zip']) {
    publish(archive, { url })
    await service.check(page)
  }
  // The offer is made after `check` has answered. Without a pause the test would pass before a
  // wrong message could arrive.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(heard('app:updateAvailable')).toEqual([])
})

it('checks again later when the archive is not there yet', async () => {
  // Only these two are replaced, so that the requests to the local server still run on the rest of
  // the real clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const archive = await zip({ program: 'new' })
  // One byte more than the server holds, as if the upload were not complete.
  publish(archive, { size: archive.length + 1 })
  await service.check(page)
  // Requests use timers too, so only this message tells that the timer of the retry has been set.
  const message = expect.stringContaining('will retry')
  await vi.waitFor(() => expect(console.warn).toHaveBeenCalledWith(message, expect.anything()), PATIENCE_MS)
  expect(heard('app:updateAvailable')).toEqual([])
  publish(archive, { size: 0 })
  await vi.advanceTimersByTimeAsync(PREFLIGHT_RETRY_MS)
  // The check that the timer has started sends real requests, which the rest of the test waits
  // for.
  vi.useRealTimers()
  await vi.waitFor(() => expect(heard('app:updateAvailable')).toHaveLength(1), PATIENCE_MS)
})

// Version 1.0.0 is the current one, so it counts as no update. The later checks fail, but tell it
// only in their result and a warning, never by a message to the page.
it('never goes back, and does not trouble a page while the server cannot be reached or a login page answers', async () => {
  publish(await zip({ program: 'new' }), { version: '1.0.0' })
  expect(await service.check(page)).toEqual({ status: 'ok', updateInfo: null })
  expect(heard('app:updateNotAvailable')).toHaveLength(1)
  for (const login of [{ body: '<!doctype html>' }, { status: 302, headers: { location: 'http://login.example/' } }]) {
    for (const feed of Object.keys(answers)) answers[feed] = login
    expect(await service.check(page)).toMatchObject({ status: 'error' })
  }
  // `afterEach` closes the server once more, which does not throw on a closed one.
  server.close()
  server.closeAllConnections()
  expect(await service.check(page)).toMatchObject({ status: 'error' })
  expect(heard('app:updateError')).toEqual([])
})
