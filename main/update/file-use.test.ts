import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { isInUse, markInUse } from './file-use.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'orvelle-file-use-'))
afterAll(() => rmSync(folder, { recursive: true }))

it('tells which files are in use, and in doubt that they are', async () => {
  const [used, other] = ['used', 'other'].map((name) => path.join(folder, name)) as [string, string]
  for (const file of [used, other]) writeFileSync(file, '')
  expect(isInUse(used)).toBe(false)
  markInUse(used)
  markInUse(used)
  await vi.waitFor(() => expect(isInUse(used)).toBe(true))
  expect([isInUse(other), isInUse(path.join(folder, 'gone'))]).toEqual([false, true])
})
