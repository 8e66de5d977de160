/** Start-up of the host: the browser, which takes longest, and the rest of the program while that starts. */
import { inspect } from 'node:util'
import path from 'node:path'
import { redactLogText } from '#shared/errors/log-text.ts'
import { prepareUserDataFolder } from './core/user-data-folder.ts'
import { startBrowser } from './platform/browser/browser-process.ts'
import { BrowserEnded } from './platform/browser/devtools-pipe.ts'
import { findBrowser } from './platform/browser/find-browser.ts'
import { startPageOrigin } from './platform/pages/page-origin.ts'
import { claimInstance } from './platform/system/single-instance.ts'
import { openPathFrom } from './shell/open-path.ts'

const programFolder = import.meta.dirname
/** The packaged program's file. From its sources the program is started by a script, which is named here. */
const packagedProgram = process.argv[1] === process.execPath ? process.execPath : undefined

async function fail(message: string): Promise<never> {
  console.error(message)
  // Nobody reads the output of a program that was started from a desktop; where there is no dialog, it is all there is.
  if (packagedProgram && !process.stderr.isTTY) {
    const { showSystemDialog } = await import('./platform/system/system-dialogs.ts')
    await showSystemDialog({ ask: 'message', kind: 'error', title: 'Orvelle', message, buttons: ['OK'] }).catch(() => {})
  }
  process.exit(1)
}
/** The system's own words name a place, and not what it is for. */
const failForData = (error: Error) => fail('syscall' in error ? `Orvelle has no place for its data: ${error.message}` : error.message)
/** Who closes the window before there is anything in it needs no words. */
const failOf = (error: Error) => (error instanceof BrowserEnded ? process.exit() : fail(error.message))

// Whoever read the output may have gone before the program; to tell him of that would fail in turn, and so on for ever.
for (const output of [process.stdout, process.stderr]) output.on('error', () => {})

// What nobody expected ends here; the windows and what the user has on screen stay. The system's own errors name the file
// that they are about.
process.on('uncaughtException', (error) => console.error('[host]', redactLogText(inspect(error))))

const userData = await prepareUserDataFolder().catch(failForData)
const openPath = openPathFrom(process.argv.slice(2))
// The folder of the start may lie on a disc or stick that the user wants to take out again.
process.chdir(userData)

type OpenWindow = (path: string | null) => Promise<void>
let tellRunning: (open: OpenWindow) => void
const running = new Promise<OpenWindow>((resolve) => (tellRunning = resolve))
const instance = await claimInstance(userData, { path: openPath }, async ({ path }) => (await running)(path)).catch(failForData)
if (!instance) process.exit()

const origin = await startPageOrigin(path.join(programFolder, '../pages'))
const browserProgram = findBrowser() ?? (await fail('Orvelle needs an installed Chrome, Edge or Chromium.'))
const browser = startBrowser(browserProgram, path.join(userData, 'browser'), origin).catch(failOf)

const { runProgram } = await import('./program.ts')
const program = runProgram({ userData, programFolder, origin, browser, instance, packagedProgram, path: openPath })
tellRunning!(await program.catch(failOf))
