import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { isInUse, markInUse } from './file-use.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'orvelle-file-use-'))
afterAll(() => rmSync(folder, { recursive: true }))

it('tells which files are in use, and in doubt that they are', async () => {
  const files = Array.from({ length: 20 }, (_, index) => path.join(folder, String(index)))
  for (const file of files) writeFileSync(file, '')
  // A new file can get the inode of one that an earlier test marked and removed, and a mark lasts as long as this process.
  const [used, other] = files.filter((file) => !isInUse(file)) as [string, string]
  markInUse(used)
  markInUse(used)
  await vi.waitFor(() => expect(isInUse(used)).toBe(true))
  expect([isInUse(other), isInUse(path.join(folder, 'gone'))]).toEqual([false, true])
})
