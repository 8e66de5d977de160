import { accessSync, constants } from 'node:fs'
import { tmpdir } from 'node:os'

/**
 * The settings of a session may name a temporary folder that is missing, or that the user may not write to. The browser would
 * end at once and exports would fail, so this program and its browser then do without these settings and use the system's own folder.
 */
export function prepareTemporaryFolder(): void {
  try {
    accessSync(tmpdir(), constants.W_OK)
  } catch {
    for (const name of ['TMPDIR', 'TMP', 'TEMP']) delete process.env[name]
  }
}
