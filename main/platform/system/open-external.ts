/** Opens an address in the user's own browser or mail program. Which addresses may be opened is decided before. */
import { spawn } from 'node:child_process'
import { fileURLToPath } from 'node:url'
import { windowsTool } from '../../core/windows-tools.ts'

const OPENERS: Partial<Record<NodeJS.Platform, readonly [string, ...string[]]>> = {
  win32: [windowsTool('rundll32.exe'), 'url.dll,FileProtocolHandler'],
  darwin: ['open'],
  linux: ['xdg-open'],
}

/** For macOS: opens an address in the user's own copy of the browser. A new copy is started, which leaves it to the one that he has open. */
export function passOnToBrowser(program: string, address: string): void {
  const [bundle] = program.split('/Contents/') as [string]
  spawn('open', ['-n', '-a', bundle, '--args', address], { stdio: 'ignore', detached: true }).on('error', () => {}).unref()
}

/** By the address of a file, Windows finds none below a folder such as "Müller". */
function openerOf(address: string): readonly [string, ...string[]] {
  if (process.platform === 'win32' && address.startsWith('file:')) return [windowsTool('../explorer.exe'), fileURLToPath(address)]
  return [...(OPENERS[process.platform] ?? ['xdg-open']), new URL(address).href]
}

/** Some openers run as long as the browser that they start, so one that still runs after this time counts as a success. */
const MOMENT_MS = 2000

export function openExternal(address: string): Promise<boolean> {
  const [program, ...args] = openerOf(address)
  return new Promise((resolve) => {
    const child = spawn(program, args, { stdio: 'ignore', detached: true })
    const timer = setTimeout(resolve, MOMENT_MS, true)
    const settle = (opened: boolean) => {
      clearTimeout(timer)
      resolve(opened)
    }
    child.once('error', () => settle(false))
    child.once('exit', (code) => settle(code === 0))
    child.unref()
  })
}
