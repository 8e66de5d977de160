/**
 * Sleep and shutdown, as the login service of Linux announces them on the system's message bus. Other systems
 * tell only programs with a window of their own.
 */
import { spawn } from 'node:child_process'
import { createInterface } from 'node:readline'

type PowerNotice = 'suspend' | 'resume' | 'shutdown'

const NOTICES: readonly (readonly [signal: string, notice: PowerNotice])[] = [
  ['PrepareForSleep (true,)', 'suspend'],
  ['PrepareForSleep (false,)', 'resume'],
  ['PrepareForShutdown (true,)', 'shutdown'],
]

const MONITOR = ['gdbus', 'monitor', '--system', '--dest', 'org.freedesktop.login1', '--object-path', '/org/freedesktop/login1']

export function watchPower(callback: (notice: PowerNotice) => void): void {
  if (process.platform !== 'linux') return
  // The system ends the monitor with this process, also when this one is killed.
  const monitor = spawn('setpriv', ['--pdeathsig', 'TERM', ...MONITOR], { stdio: ['ignore', 'pipe', 'ignore'] })
  // A system without these programs, the bus or the service simply has no notices.
  monitor.on('error', () => {})
  createInterface(monitor.stdout).on('line', (line) => {
    const [, notice] = NOTICES.find(([signal]) => line.endsWith(`.Manager.${signal}`)) ?? []
    if (notice) callback(notice)
  })
}
