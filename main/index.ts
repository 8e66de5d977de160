/** Start-up of the host: the browser, which takes longest, and the rest of the program while that starts. */
import { inspect } from 'node:util'
import path from 'node:path'
import { redactLogText } from '#shared/errors/log-text.ts'
import { startFailure } from './core/start-failure.ts'
import { prepareTemporaryFolder } from './core/temporary-folder.ts'
import { prepareUserDataFolder } from './core/user-data-folder.ts'
import { BrowserEnded } from './platform/browser/devtools-pipe.ts'
import { findBrowsers } from './platform/browser/find-browser.ts'
import { startBrowser } from './platform/browser/start-browser.ts'
import { watchForWindow } from './platform/late-window.ts'
import { startPageOrigin } from './platform/pages/page-origin.ts'
import { claimInstance, type Instance } from './platform/system/single-instance.ts'
import { openPathFrom } from './shell/open-path.ts'

const programFolder = import.meta.dirname
/** The file of a packaged program, which Node then names as the script too. Undefined for a program run from its sources. */
const packagedProgram = process.argv[1] === process.execPath ? process.execPath : undefined

const watch = watchForWindow(() => process.exit(1))
let instance: Instance | undefined

async function fail({ message }: Error): Promise<never> {
  console.error(message)
  watch.end()
  // The user may start the program again before he has closed the message.
  await instance?.leave()
  // Nobody reads the output of a program that was started from a desktop.
  if (packagedProgram && !process.stderr.isTTY) {
    const { showFailure } = await import('./platform/start-messages.ts')
    await showFailure(message)
  }
  process.exit(1)
}
/** An error of the file system names a folder, but not what the program needs it for. */
const failForData = async (error: Error) => fail('syscall' in error ? await startFailure('noDataFolder', { reason: error.message }) : error)
/** A user who closes the window while the program still starts needs no message about it. */
const failOf = (error: Error) => (error instanceof BrowserEnded ? process.exit() : fail(error))

// The output fails when the program that read it has ended. Unhandled, that error would be written to the same output, which fails again.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

// An unexpected error does not end the host, so that the user keeps what is on screen. The log is cleared of file names,
// which may hold a patient's.
process.on('uncaughtException', (error) => console.error('[host]', redactLogText(inspect(error))))

const userData = await prepareUserDataFolder().catch(failForData)
const openPath = openPathFrom(process.argv.slice(2))
if (!openPath && process.argv.length > 2) console.warn('Nothing was opened: no file or folder has this name. One that begins with a dash is written with "./" before it.')
// The system does not release a disc or stick as long as a program works in one of its folders.
process.chdir(userData)
prepareTemporaryFolder()

type OpenWindow = (path: string | null, startedAt: number) => Promise<void>
let tellRunning: (open: OpenWindow) => void
const running = new Promise<OpenWindow>((resolve) => (tellRunning = resolve))
const openFurther: OpenWindow = async (path, startedAt) => {
  watch.startedAgain()
  await (await running)(path, startedAt)
}
instance = await claimInstance(userData, { path: openPath }, ({ path, startedAt }) => openFurther(path, startedAt)).catch(failForData)
if (!instance) {
  console.log('Orvelle is already open, and shows this there. If you see no window, it is on another screen of yours, as at your desk.')
  process.exit()
}

// A host that is ended while it starts takes the browser along. Later, `runProgram` lets the pages hand over their work first. The
// listeners stay: one that was replaced would take a signal with it that has come but not been heard.
let end = (): void => process.exit(1)
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => end())

const origin = await startPageOrigin(path.join(programFolder, '../pages')).catch(fail)
const browsers = findBrowsers()
if (browsers.length === 0) await fail(await startFailure('noBrowser'))
const browser = startBrowser(browsers, userData, origin).catch(failOf)

const { runProgram } = await import('./program.ts')
const onEndAsked = (quit: () => void) => void (end = quit)
const program = runProgram({ userData, programFolder, origin, browser, instance, packagedProgram, path: openPath, windowIsThere: watch.end, onEndAsked })
tellRunning!(await program.catch(failOf))
