import { spawnSync } from 'node:child_process'
import path from 'node:path'
import { expect, it } from 'vitest'

const script = (name: string) => path.join(import.meta.dirname, name)

it.each([
  ['gone', 'There is no file or folder "gone".'],
  ['--help', 'There is no file or folder "--help", and Orvelle has no options.'],
])('refuses to start with %s', (argument, refusal) => {
  const { status, stderr } = spawnSync(process.execPath, [script('run.cjs'), 'start', argument], { encoding: 'utf8' })
  expect([status, stderr.startsWith(refusal)]).toEqual([1, true])
})

it.each([
  ['12.22.12', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.11.0', false],
  ['22.12.0', true],
  ['24.0.0', true],
])('on Node %s it starts: %s', (version, starts) => {
  const pretended = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } }); require(${JSON.stringify(script('run.cjs'))})`
  const { status, stderr } = spawnSync(process.execPath, ['-e', pretended, '-', 'start', 'gone'], { encoding: 'utf8' })
  const refusal = starts ? 'There is no file or folder "gone".' : `Orvelle needs Node 20.19, 22.12 or newer, and this is Node ${version}.`
  expect([status, stderr]).toEqual([1, `${refusal}\n`])
})
