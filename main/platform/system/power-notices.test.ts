import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { watchPower } from './power-notices.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'orvelle-power-'))

afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true, force: true })
})

it.runIf(process.platform === 'linux')('hears of sleep and shutdown, and of nothing else', async () => {
  const lines = [
    'Monitoring signals from all objects owned by org.freedesktop.login1',
    'The name org.freedesktop.login1 is owned by :1.5',
    ...['PrepareForSleep (true,)', "SessionNew ('3', objectpath '/org/freedesktop/login1/session/_33')", 'PrepareForSleep (false,)',
      'PrepareForShutdown (false,)', 'PrepareForShutdown (true,)'].map((signal) => `/org/freedesktop/login1: org.freedesktop.login1.Manager.${signal}`),
  ]
  writeFileSync(path.join(folder, 'gdbus'), `#!/bin/sh\ncat <<'END'\n${lines.join('\n')}\nEND\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const notices: string[] = []
  watchPower((notice) => notices.push(notice))
  await vi.waitFor(() => expect(notices).toEqual(['suspend', 'resume', 'shutdown']), 10_000)
})

it('does without notices where the tools are missing', async () => {
  vi.stubEnv('PATH', folder)
  const heard = vi.fn()
  watchPower(heard)
  // The missing tool causes an error. Unhandled, it would end the host, and here the test.
  await new Promise((resolve) => setTimeout(resolve, 100))
  expect(heard).not.toHaveBeenCalled()
})
