/**
 * Windows replaces no program that still runs. So the old version starts the new one where that waits, in the folder of its
 * version, and the new one runs this instead of the viewer: it takes the old one's place as soon as that has ended.
 */
import { spawn } from 'node:child_process'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { putInPlace } from './staged-update.ts'

const PATIENCE_MS = 15_000
const RETRY_MS = 50

const versionFolder = path.dirname(process.execPath)
const program = path.basename(process.execPath)
const applicationFolder = path.resolve(versionFolder, '../..')

for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await delay(RETRY_MS)) {
  try {
    putInPlace({ applicationFolder, program })
    break
  } catch {
    // The old version still runs. Should it not end in time, the end of the next run puts the new one in place.
  }
}
if (process.argv.includes('--start')) spawn(path.join(applicationFolder, program), { detached: true, stdio: 'ignore' }).unref()
