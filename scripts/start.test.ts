import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { expect, it } from 'vitest'

it.each([
  ['gone', 'There is no file or folder "gone".'],
  ['--help', 'There is no file or folder "--help", and Orvelle has no options.'],
])('refuses to start with %s', (argument, refusal) => {
  const { status, stderr } = spawnSync(process.execPath, [path.join(import.meta.dirname, 'start.mjs'), argument], { encoding: 'utf8' })
  expect([status, stderr.startsWith(refusal)]).toEqual([1, true])
})
