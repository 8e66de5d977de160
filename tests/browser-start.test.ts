/** The window comes up on every computer, or the user learns what keeps it away. */
import { execFileSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { mkdir, mkdtemp, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { findBrowser, findBrowsers } from '../main/platform/browser/find-browser.ts'
import { routesToTry } from '../main/platform/browser/route.ts'
import { startBrowser } from '../main/platform/browser/start-browser.ts'
import { OTHER_COMPUTERS } from './other-computers.ts'
import { connectTo, eventually, spawnProgram, startProgram } from './start-program.ts'

let folder: string
beforeEach(async () => void (folder = await mkdtemp(path.join(tmpdir(), 'orvelle-browser-'))))
afterEach(() => rm(folder, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 }))

async function writeScript(name: string, lines: string): Promise<string> {
  const file = path.join(folder, name)
  await writeFile(file, `#!/bin/bash\n${lines}\n`, { mode: 0o755 })
  return file
}

const POLICIES = '/etc/chromium'
const MOUNTING = ['--map-root-user', '--mount']

/** The program can see other policies than the rest of the computer does, where the system lets it have mounts of its own. */
const canPrescribe = (() => {
  try {
    execFileSync('unshare', [...MOUNTING, 'mount', '--bind', POLICIES, POLICIES], { stdio: 'ignore' })
    return findBrowser()?.endsWith('/chromium') === true
  } catch {
    return false
  }
})()

/** Answers a program that starts Orvelle under these policies. */
async function prescribe(policies: Readonly<Record<string, unknown>>): Promise<string> {
  const managed = path.join(folder, 'chromium/policies/managed')
  await mkdir(managed, { recursive: true })
  await writeFile(path.join(managed, 'test.json'), JSON.stringify(policies))
  const start = `mount --bind '${folder}/chromium' ${POLICIES} && exec "$0" "$@"`
  return writeScript('start', `exec unshare ${MOUNTING.join(' ')} sh -c ${JSON.stringify(start).replaceAll('$', '\\$')} '${process.execPath}' '${path.resolve(import.meta.dirname, '../scripts/start.mjs')}' "$@"`)
}

test.runIf(process.platform === 'linux').for(OTHER_COMPUTERS)('$name', async (computer, { skip }) => {
  skip(computer.policies !== undefined && !canPrescribe, 'The system allows no mounts.')
  skip(computer.byHand !== undefined && process.env.ORVELLE_TEST !== 'window', computer.byHand)
  const userData = path.join(folder, computer.dataFolder ?? 'data')
  const profile = path.join(userData, 'browser')
  await mkdir(profile, { recursive: true })
  await computer.damage?.(profile)
  const browser = computer.browser && (await writeScript('browser', computer.browser))
  const { child, ended, output } = spawnProgram({
    userData,
    path: computer.opens,
    ...(computer.policies && { program: await prescribe(computer.policies) }),
    env: { ORVELLE_TEST: process.env.ORVELLE_TEST ?? 'headless', TMPDIR: folder, ...computer.env, ...(browser && { ORVELLE_BROWSER: browser, BROWSER: findBrowser()! }) },
  })
  try {
    if (computer.says) {
      await eventually(`the words "${computer.says}"`, () => output().includes(computer.says!))
    } else {
      const [context] = (await connectTo(userData)).contexts()
      const page = await eventually('the window', () => context!.pages().find((each) => each.url().endsWith('/index.html')))
      await page.getByText(computer.shows!).first().waitFor()
    }
  } finally {
    child.kill()
    await ended()
  }
})

test.each([
  ['reaches the host without a proxy where ours is overruled, at once from the second start on', (url: string) => url.startsWith('/'), undefined],
  ['says so when the pages cannot be had at all', () => false, 'A policy of this computer may forbid it'],
])('%s', async (_name, isLetThrough, refusal) => {
  process.env.ORVELLE_TEST = 'headless'
  let ask = () => {}
  let turnedAway = 0
  const host = createServer((request, response) => {
    if (!isLetThrough(request.url ?? '')) {
      turnedAway += 1
      return request.socket.destroy()
    }
    ask()
    response.end('<p>')
  })
  await new Promise<void>((resolve) => host.listen(0, '127.0.0.1', resolve))
  const { port } = host.address() as AddressInfo
  try {
    const expectBrowser = () => ({ asked: new Promise<void>((resolve) => (ask = resolve)), sendOn: async () => {} })
    const start = () => startBrowser(findBrowsers(), folder, { port, cookie: { name: 'test', value: '' }, expectBrowser })
    if (refusal) return await expect(start()).rejects.toThrow(refusal)
    const first = await start()
    first.kill()
    await first.ended
    const turnedAwayBefore = turnedAway
    const browser = await start()
    expect(turnedAway).toBe(turnedAwayBefore)
    const profile = path.join(folder, 'browser')
    await utimes(path.join(profile, 'without-proxy'), 0, 0)
    expect(routesToTry(profile)[0], 'after a long time').toBe('proxy')
    // Past the proxy the host cannot refuse what else the browser wants to reach, so the browser itself must reach nothing.
    const { targetInfos } = await browser.devTools.send('Target.getTargets')
    const { targetId } = targetInfos.find(({ type }) => type === 'page')!
    const { sessionId } = await browser.devTools.send('Target.attachToTarget', { targetId, flatten: true })
    const expression = `fetch('http://127.0.0.1:${port}', { mode: 'no-cors' }).then(() => 'reached', () => 'refused')`
    // This fails while the page changes from one document to the next.
    const outcome = await eventually('the outcome', () =>
      browser.devTools.send('Runtime.evaluate', { expression, awaitPromise: true }, sessionId).then(({ result }) => result.value as string, () => undefined))
    expect(outcome).toBe('refused')
    browser.kill()
    await browser.ended
  } finally {
    host.close()
    host.closeAllConnections()
  }
})

test('takes the next browser where the first may not be used, and begins with it from then on', async () => {
  const tries = path.join(folder, 'tries')
  await writeScript('google-chrome', `echo x >> '${tries}'; echo 'DevTools remote debugging is disallowed by the system admin.' >&2; exec sleep 60`)
  const installed = findBrowser()!
  await writeScript('chromium', `exec '${installed}' "$@"`)
  for (let count = 0; count < 2; count++) {
    const { page, close } = await startProgram({ userData: path.join(folder, 'data'), env: { ORVELLE_BROWSER: '', PATH: `${folder}:${process.env.PATH}` } })
    await page.getByText('Open folder').first().waitFor()
    await close()
  }
  expect(await readFile(tries, 'utf8')).toBe('x\n')
})

test('a host that is ended while it starts takes the browser along', async () => {
  const idFile = path.join(folder, 'id')
  const { child, ended } = spawnProgram({ userData: path.join(folder, 'data'), env: { ORVELLE_BROWSER: await writeScript('waits', `echo $$ > '${idFile}'; exec sleep 60`) } })
  const id = await eventually('the browser', async () => Number(await readFile(idFile, 'utf8').catch(() => '')))
  child.kill()
  await ended()
  await eventually('the browser to end', () => !existsSync(`/proc/${id}`))
})
