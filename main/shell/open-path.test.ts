import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openPathFrom } from './open-path.ts'

let folder: string
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'open-path-'))
  for (const name of ['My scans', 'other', ...(process.platform === 'win32' ? [] : ['other"'])]) await mkdir(path.join(folder, name))
})
afterAll(() => rm(folder, { recursive: true }))

test.each([
  ['the first that exists', ['', '--flag', 'gone', 'My scans', 'other'], 'My scans'],
  ['one whose last backslash has made the quotation mark part of it', ['My scans"'], 'My scans'],
  ...(process.platform === 'win32' ? [] : [['one whose name ends with a quotation mark', ['other"'], 'other"'] as const]),
  ['none', ['gone"'], undefined],
] as const)('opens %s', (_, args, opened) => {
  const given = args.map((argument) => (argument === '' || argument.startsWith('-') ? argument : path.join(folder, argument)))
  expect(openPathFrom(given)).toBe(opened === undefined ? null : path.join(folder, opened))
})
