/** Ubuntu's browser may only write to a folder of its own, and gets no sockets. */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { text } from 'node:stream/consumers'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { prepareProfileFolder } from './profile-folder.ts'
import { snapOf, throughPipes } from './snap.ts'

let home: string
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'orvelle-snap-'))
  vi.stubEnv('HOME', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

const runsOnLinux = test.runIf(process.platform === 'linux')

function writeScript(lines: string): string {
  const file = path.join(home, 'browser')
  writeFileSync(file, `#!/bin/sh\n${lines}\n`, { mode: 0o755 })
  return file
}

runsOnLinux('knows a snap by its path, by a link to it and by the script that runs it', () => {
  const link = path.join(home, 'link')
  symlinkSync('/snap/bin/chromium', link)
  expect(['/snap/bin/chromium', '/var/lib/snapd/snap/bin/brave', link, writeScript('exec /snap/bin/chromium "$@"')].map(snapOf)).toEqual(['chromium', 'brave', 'chromium', 'chromium'])
  expect([writeScript('exec /opt/chrome "$@"'), process.execPath, '/none'].map(snapOf)).toEqual([undefined, undefined, undefined])
})

runsOnLinux('gives each browser a folder that it may write to, and leaves none behind that may name patients', async () => {
  const userData = path.join(home, '.data')
  const usual = await prepareProfileFolder('/usr/bin/chrome', userData)
  const inSnap = await prepareProfileFolder('/snap/bin/chromium', userData)
  expect(path.relative(home, inSnap)).toMatch(/^snap\/chromium\/common\/\w/)
  expect(existsSync(usual)).toBe(false)
  expect(await prepareProfileFolder('/usr/bin/chrome', userData)).toBe(usual)
  expect(existsSync(inSnap)).toBe(false)
  // Programs on other data have folders of their own.
  expect(await prepareProfileFolder('/snap/bin/chromium', path.join(home, 'other'))).not.toBe(inSnap)
  expect(existsSync(usual)).toBe(true)
})

runsOnLinux('hands a snap real pipes, which end with it', async () => {
  const [command, options] = throughPipes(writeScript('[ -p /dev/fd/3 ] && [ -p /dev/fd/4 ] && head -c 5 <&3 >&4; echo $$ > "$1"; exit 7'), [path.join(home, 'id')])
  const child = spawn(command, options, { stdio: ['ignore', 'ignore', 'inherit', 'pipe', 'pipe'] })
  const [, , , toChild, fromChild] = child.stdio
  ;(toChild as Writable).write('hello')
  expect(await Promise.all([text(fromChild as Readable), once(child, 'exit')])).toEqual(['hello', [7, null]])
  expect(Number(readFileSync(path.join(home, 'id'), 'utf8'))).toBe(child.pid)
  ;(toChild as Writable).destroy()
})
