/*
 * Points the environment at an existing folder, then at a missing one, and reads the outcome from
 * `tmpdir()`.
 */
import { tmpdir } from 'node:os'
import { afterEach, expect, test, vi } from 'vitest'
import { prepareTemporaryFolder } from './temporary-folder.ts'

// Also brings back the variables that `prepareTemporaryFolder` deletes from `process.env`.
afterEach(() => vi.unstubAllEnvs())

test('a temporary folder that is missing gives way to that of the system, any other stays', () => {
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) vi.stubEnv(name, import.meta.dirname)
  prepareTemporaryFolder()
  expect(tmpdir()).toBe(import.meta.dirname)
  for (const name of ['TMPDIR', 'TMP', 'TEMP']) vi.stubEnv(name, `${import.meta.dirname}/none`)
  prepareTemporaryFolder()
  expect(tmpdir()).not.toContain('none')
})
