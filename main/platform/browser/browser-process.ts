/** One running browser: its debugging pipe, what it writes, and its end. */
import { spawn } from 'node:child_process'
import type { Readable, Writable } from 'node:stream'
import { startFailure } from '../../core/start-failure.ts'
import { browserEnvironment } from './browser-flags.ts'
import { discardCrashReports } from './crash-reports.ts'
import { connectDevTools, type DevTools } from './devtools-pipe.ts'
import { writeSettings } from './profile-folder.ts'
import { snapOf, throughPipes } from './snap.ts'

export type BrowserProcess = {
  readonly program: string
  readonly devTools: DevTools
  /** Settles when the process has ended, for whatever reason, with its exit code if it has one. */
  readonly ended: Promise<number | null>
  /** Settles when the browser says that no other program may use it. */
  readonly forbidden: Promise<void>
  /** What the browser has written last. Before it ends by itself, it says why. */
  lastWords(): string
  /** Ends the process from outside, because it may no longer answer. */
  kill(): void
}

const FORBIDDEN = 'remote debugging is disallowed'

/** Longer than each of the browser's messages. */
const REMEMBERED_LENGTH = 4000

/** Listens to what the browser writes, and passes it on to the user if he wants to see it. */
function hear(stream: Readable): Pick<BrowserProcess, 'forbidden' | 'lastWords'> {
  if (process.env.ORVELLE_BROWSER_LOG) stream.pipe(process.stderr, { end: false })
  let heard = ''
  const forbidden = new Promise<void>((resolve) => {
    stream.on('data', (chunk: Buffer) => {
      heard += chunk.toString()
      if (heard.includes(FORBIDDEN)) resolve()
      heard = heard.slice(-REMEMBERED_LENGTH)
    })
  })
  // Before a message the browser writes when and where in its own code it arose.
  return { forbidden, lastWords: () => heard.trim().split('\n').at(-1)!.replace(/^\[.*?\] /, '') }
}

export async function spawnBrowser(program: string, profileFolder: string, flags: readonly string[]): Promise<BrowserProcess> {
  const [command, options] = snapOf(program) ? throughPipes(program, flags) : [program, flags]
  const child = spawn(command, options, {
    env: browserEnvironment(profileFolder),
    // A terminal that closes, or Ctrl+C in it, ends all programs that it has started at once. This one is ended by the host,
    // once the pages have handed over what is not saved. On Windows it would get a console window.
    detached: process.platform !== 'win32',
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
  })
  child.on('error', () => {})
  if (child.pid === undefined) throw await startFailure('browserNotStarted', { program })
  const kill = () => void child.kill('SIGKILL')
  // A browser that shows a question or may not be used would outlive the host: it does not notice that the pipe is closed.
  process.once('exit', kill)
  const ended = new Promise<number | null>((resolve) => void child.once('exit', resolve)).then(async (code) => {
    process.off('exit', kill)
    await Promise.all([discardCrashReports(profileFolder), writeSettings(profileFolder)])
    return code
  })
  const [, , output, toBrowser, fromBrowser] = child.stdio
  return { program, devTools: connectDevTools(toBrowser as Writable, fromBrowser as Readable), ended, ...hear(output as Readable), kill }
}
