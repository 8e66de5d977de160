/** On a desktop of its own, with real windows. */
import { execFileSync, spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { showSystemDialog } from './system-dialogs.ts'
import { connectToX, type XServer } from './x-server.ts'

const isInstalled = (program: string) => {
  try {
    return execFileSync('which', [program]).length > 0
  } catch {
    return false
  }
}
const hasDesktop = process.platform === 'linux' && ['Xvfb', 'openbox', 'zenity'].every(isInstalled)

describe.runIf(hasDesktop)('a dialog for files', () => {
  const running: ChildProcess[] = []
  let x: XServer
  const start = (program: string, ...args: string[]) => {
    const child = spawn(program, args, { stdio: ['ignore', 'pipe', 'ignore'] })
    running.push(child)
    return child
  }

  beforeAll(async () => {
    const [display] = (await once(start('Xvfb', '-displayfd', '1', '-nolisten', 'tcp').stdout, 'data')) as [Buffer]
    vi.stubEnv('DISPLAY', `:${String(display).trim()}`)
    vi.stubEnv('WAYLAND_DISPLAY', '')
    x = await connectToX()
    start('openbox')
  })
  afterAll(() => {
    vi.unstubAllEnvs()
    x?.close()
    for (const child of running.toReversed()) child.kill()
  })

  it('belongs to the window in which the user was', async () => {
    start('zenity', '--info', '--text=The program')
    const program = await vi.waitUntil(async () => (await x.read('_NET_ACTIVE_WINDOW'))[0], { timeout: 20_000 })
    const ending = new AbortController()
    const answer = showSystemDialog({ ask: 'folder', title: 'T' }, ending.signal)
    const dialog = await vi.waitUntil(async () => (await x.read('_NET_CLIENT_LIST')).find((window) => window !== program), { timeout: 20_000 })
    await vi.waitUntil(async () => (await x.read('WM_TRANSIENT_FOR', dialog))[0] === program, { timeout: 20_000 })
    ending.abort()
    expect(await answer).toBeUndefined()
  }, 60_000)
})
