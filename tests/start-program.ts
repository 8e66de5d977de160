/** Starts the program as its user does, with its own user-data folder, and hands a test its first page. */
import { spawn, type ChildProcess } from 'node:child_process'
import { appendFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium, type Browser, type Locator, type Page } from 'playwright-core'
import { SCHEMA_VERSION } from '../main/stores/store-file.ts'
import { writeFiles } from './dicom/write-files.ts'
import { onOwnProcessors } from './own-processors.ts'
import { PATIENCE_MS } from './patience.ts'

const START_SCRIPT = path.resolve(import.meta.dirname, '../scripts/start.mjs')

export type RunningProgram = {
  /** The first main window's page, as Playwright sees it. */
  readonly page: Page
  /** All windows: `browser.contexts()[0].pages()`. */
  readonly browser: Browser
  readonly processId: number
  readonly userData: string
  /** What the user answers to the next dialog: a path, the index of a button, or null to cancel. */
  answerDialog(answer: string | number | null): Promise<void>
  /** What the host has written so far; each dialog shows in it as "[dialog]" and its request. */
  output(): string
  /** Waits until the host has ended. Answers its exit code, or null if it was killed. */
  ended(): Promise<number | null>
  /** Ends the program, if it still runs, and removes its data unless the test brought the folder. */
  close(): Promise<void>
}

/** For tests that need what a small window puts into a menu or makes room with. */
export const LARGER_SCREEN = { ORVELLE_TEST_SCREEN: '1280x800' }

/**
 * For tests in which one window fails and others go on. The windows of most tests share a process, which saves a third of the work
 * of opening one.
 */
export const OWN_PROCESSES = { ORVELLE_TEST_FEW_PROCESSES: '' }

type ProgramStart = {
  /** The file of a packaged program. When absent, the program is started from its sources. */
  readonly program?: string
  /** File or folder to open. */
  readonly path?: string
  /** These files are written into a folder, which the program opens. */
  readonly files?: Parameters<typeof writeFiles>[1]
  readonly env?: Readonly<Record<string, string>>
  /** The data folder of an earlier run. */
  readonly userData?: string
  /** Otherwise the notices of the first start have been accepted before the test begins. */
  readonly isFirstStart?: boolean
}

export async function eventually<T>(what: string, read: () => T | undefined | Promise<T | undefined>): Promise<NonNullable<T>> {
  const end = Date.now() + PATIENCE_MS
  // To look takes work, of which there is little left for the program when many of them run.
  for (let pause = 20; ; pause = Math.min(150, pause * 1.5)) {
    const value = await read()
    if (value) return value
    if (Date.now() > end) throw new Error(`Waited ${PATIENCE_MS} ms in vain for ${what}`)
    await new Promise((resolve) => setTimeout(resolve, pause))
  }
}

/** For a button that closes its own window, which may be gone before the press has ended. Look afterwards whether it is. */
export const clickLast = (button: Locator): Promise<void> => button.click().catch(() => {})

const running = new Set<ChildProcess>()

/** Ends programs that tests have left running because they failed. */
export function endPrograms(): void {
  for (const child of running) child.kill()
}

/** Starts the host without waiting for a window, which some starts never get. */
export function spawnProgram({ program, path: toOpen, env, userData }: ProgramStart & { userData: string }) {
  const [command, ...options] = [...onOwnProcessors(), ...(program ? [program] : [process.execPath, START_SCRIPT]), ...(toOpen ? [toOpen] : [])] as [string, ...string[]]
  const child = spawn(command, options, {
    cwd: tmpdir(),
    env: { ...process.env, ORVELLE_TEST: 'headless', ORVELLE_USER_DATA: userData, ORVELLE_TEST_ANSWERS: answersFileOf(userData), ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  running.add(child)
  child.once('exit', () => running.delete(child))
  let output = ''
  for (const stream of [child.stdout, child.stderr]) stream.on('data', (text: Buffer) => void (output += text))
  const ended = async () => {
    await eventually('the program to end', () => child.exitCode !== null || child.signalCode !== null)
    return child.exitCode
  }
  return { child, ended, output: () => output }
}

const answersFileOf = (userData: string) => path.join(userData, 'dialog-answers')
const portFileOf = (userData: string) => path.join(userData, 'browser', 'DevToolsActivePort')

type PageInside = { delegate: { _mainFrameSession: { _client: { send(method: string): Promise<unknown> } } } }

/** Playwright copies everything that a page receives from the host, also the images, which slows the program down tenfold. */
async function leaveConnectionAlone(page: Page): Promise<void> {
  const { _connection } = page as unknown as { _connection: { toImpl(page: Page): PageInside } }
  try {
    await _connection.toImpl(page).delegate._mainFrameSession._client.send('Network.disable')
  } catch {
    // The page has closed already.
  }
}

/** Connects to a running program once more. Playwright needs that after a page has crashed, which it gives up for good. */
export async function connectTo(userData: string): Promise<Browser> {
  const port = await eventually('the browser', async () => (await readFile(portFileOf(userData), 'utf8').catch(() => '')).split('\n')[0])
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`, { timeout: PATIENCE_MS })
  const context = browser.contexts()[0]!
  context.setDefaultTimeout(PATIENCE_MS)
  context.on('page', (page) => void leaveConnectionAlone(page))
  await Promise.all(context.pages().map(leaveConnectionAlone))
  return browser
}

/** What a user has accepted once, and no questions: a slow test would meet those that come after a minute. */
const ACCEPTED = {
  'orvelle.disclaimerAccepted': '1',
  'orvelle.whatsNew.hidden': '1',
  'orvelle.multiViewportTips.hidden.v1': '1',
  'orvelle.leaving.drawingsUnasked': '1',
  'orvelle.featureRating.3d.neverAsk': '1',
  'orvelle.featureRating.volume_measure.neverAsk': '1',
}

async function acceptNotices(userData: string): Promise<void> {
  const file = path.join(userData, 'settings.json')
  await mkdir(userData, { recursive: true })
  const { settings } = JSON.parse(await readFile(file, 'utf8').catch(() => '{}')) as { settings?: object }
  await writeFile(file, JSON.stringify({ schemaVersion: SCHEMA_VERSION, settings: { ...settings, ...ACCEPTED } }))
}

export async function crashGraphics({ browser }: RunningProgram): Promise<void> {
  const session = await browser.newBrowserCDPSession()
  // Not awaited: the process that would answer the command is the one that crashes.
  void session.send('Browser.crashGpuProcess').catch(() => {})
}

/** How often the page has built its pictures anew after their graphics were lost. */
export const countRecoveries = ({ output }: RunningProgram): number =>
  output().split(/webgl context (?:restored; redrawing|not restored in time; resetting rendering engine)/).length - 1

/** Crashes the page and lets the user ask for it again. Answers the page that comes back. */
export async function crashPage({ output, answerDialog, userData }: RunningProgram, page: Page): Promise<Page> {
  const messages = () => output().split('The viewer stopped unexpectedly.').length
  const earlier = messages()
  const session = await page.context().newCDPSession(page)
  // Not awaited: the page that would answer the command is the one that crashes.
  void session.send('Page.crash').catch(() => {})
  await eventually('the message', () => messages() > earlier)
  await answerDialog(0)
  return eventually('the page', async () => {
    // Playwright gives up a crashed page for good, so each attempt needs a new connection.
    const browser = await connectTo(userData)
    const next = browser.contexts()[0]!.pages().find((each) => each.url().endsWith('/index.html'))
    const isBack = next?.evaluate(() => 'vexa' in globalThis).catch(() => false)
    if (await Promise.race([isBack, new Promise<false>((resolve) => setTimeout(resolve, 1000, false))])) return next
    // A connection that came too early never lets the workers of the new page start, and no image could be decoded.
    await browser.close()
    return undefined
  })
}

export async function startProgram(start: ProgramStart = {}): Promise<RunningProgram> {
  const userData = start.userData ?? (await mkdtemp(path.join(tmpdir(), 'orvelle-test-')))
  const study = start.files && path.join(userData, 'study')
  if (study) await writeFiles(study, start.files!)
  await rm(portFileOf(userData), { force: true })
  if (!start.isFirstStart) await acceptNotices(userData)
  const { child, ended, output } = spawnProgram({ path: study, ...start, userData })
  const close = async () => {
    child.kill()
    await ended()
    if (!start.userData) await rm(userData, { recursive: true, force: true, maxRetries: 20, retryDelay: 100 })
  }
  const answerDialog = (answer: string | number | null) => appendFile(answersFileOf(userData), `${JSON.stringify(answer)}\n`)
  try {
    const browser = await connectTo(userData)
    const page = await eventually('the first window', () => {
      if (child.exitCode !== null) throw new Error('The program ended at once')
      return browser.contexts()[0]?.pages().find((candidate) => candidate.url().includes('/index.html'))
    })
    await page.waitForFunction(() => 'vexa' in globalThis)
    return { page, browser, processId: child.pid!, userData, output, ended, close, answerDialog }
  } catch (error) {
    await close()
    throw new Error(`The program did not start. Its output:\n${output()}`, { cause: error })
  }
}
