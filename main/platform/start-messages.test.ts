import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { expect, it, vi } from 'vitest'
import { showFailure } from './start-messages.ts'

it.runIf(process.platform === 'linux')('shows its message in the user’s own browser where the system has no dialogs', async () => {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-messages-'))
  try {
    vi.stubEnv('PATH', folder)
    vi.stubEnv('TMPDIR', folder)
    await writeFile(path.join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" > '${folder}/opened'\n`, { mode: 0o755 })
    await showFailure('Ask for <it> & wait')
    // A shell that starts late is not waited for.
    await vi.waitFor(async () => {
      const opened = (await readFile(path.join(folder, 'opened'), 'utf8')).trim()
      expect(await readFile(fileURLToPath(opened), 'utf8')).toContain('Ask for &#60;it> &#38; wait')
    }, 20_000)
  } finally {
    vi.unstubAllEnvs()
    await rm(folder, { recursive: true })
  }
})
