import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { chmod, copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

let checkout: string
const starts: ChildProcess[] = []
const at = (...names: string[]) => path.join(checkout, ...names)
const installs = async () => (await readFile(at('installs'), 'utf8').catch(() => '')).length

beforeEach(async () => {
  checkout = await mkdtemp(path.join(tmpdir(), 'prepare-'))
  for (const folder of ['scripts', 'node_modules', 'out', 'bin']) await mkdir(at(folder))
  await copyFile(path.join(import.meta.dirname, 'prepare.mjs'), at('scripts/prepare.mjs'))
  await writeFile(at('package-lock.json'), '{}')
})
afterEach(async () => {
  for (const start of starts.splice(0)) start.kill('SIGKILL')
  await rm(checkout, { recursive: true, force: true, maxRetries: 3 })
})

/** Installs with a package manager that notes each installation and then runs the given command. */
async function install(command: string, preparation?: string): Promise<ChildProcess> {
  await writeFile(at('bin/npm'), `#!/bin/sh\n[ $3 = cache ] && exit\nprintf x >> '${at('installs')}'\n${command}\n`, { mode: 0o755 })
  return startInstall(preparation)
}

function startInstall(preparation = 'installPackages()'): ChildProcess {
  const script = `import('./scripts/prepare.mjs').then((prepare) => prepare.${preparation})`
  const start = spawn(process.execPath, ['-e', script], { cwd: checkout, stdio: 'ignore', env: { ...process.env, PATH: `${at('bin')}:${process.env.PATH}` } })
  starts.push(start)
  return start
}

async function pretendBuilt(...names: string[]): Promise<void> {
  for (const name of names) {
    await mkdir(at('out', name))
    await writeFile(at('out', name, '.sources'), 'earlier ones')
  }
}

const exitCode = async (start: ChildProcess) => ((await once(start, 'exit')) as [number | null])[0]

test.skipIf(process.platform === 'win32')('a start that failed or was killed keeps no later one waiting', async () => {
  // An earlier version left such a file, with a number that another process may have by now.
  await writeFile(at('out/.preparing'), String(process.pid))
  expect(await exitCode(await install('exit 1'))).toBe(1)
  const killed = await install('sleep 3')
  await vi.waitFor(async () => expect(await installs()).toBe(3), 10_000)
  killed.kill('SIGKILL')
  expect(await exitCode(await install('exit 0'))).toBe(0)
})

test.skipIf(process.platform === 'win32')('of several starts at once, one installs the packages', async () => {
  const first = await install('sleep 0.5')
  expect(await Promise.all([first, startInstall(), startInstall()].map(exitCode))).toEqual([0, 0, 0])
  expect(await installs()).toBe(1)
})

test.skipIf(process.platform === 'win32')('an updated program runs without its new packages, and nothing is replaced while it does', async () => {
  await pretendBuilt('host', 'pages')
  await install('exit 1', 'prepareStart().then(() => setInterval(() => {}, 1000))')
  await vi.waitFor(async () => expect(await installs()).toBe(2), 10_000)
  expect(await exitCode(startInstall('prepareStart()'))).toBe(0)
  expect(await installs()).toBe(2)
})

test.skipIf(process.platform === 'win32')('a mistake in a source stops the start, though an earlier build is there', async () => {
  await pretendBuilt('host', 'pages')
  await mkdir(at('node_modules/rolldown'))
  await writeFile(at('node_modules/rolldown/index.js'), `exports.rolldown = () => { throw new Error('Unexpected token') }`)
  expect(await exitCode(await install('exit 0', 'prepareStart()'))).toBe(1)
})

test.skipIf(process.platform === 'win32').each([
  ['what somebody else has built is used', ['host', 'pages'], 0, 'as it was last built'],
  ['a program that is not built yet says what to do', ['host'], 1, 'could not be built'],
])('in a folder that cannot be written to, %s', async (_, built, code, message) => {
  await pretendBuilt(...built)
  await writeFile(at('package.json'), '{}')
  await chmod(at('out'), 0o555)
  await chmod(checkout, 0o755)
  const script = `import('./scripts/prepare.mjs').then((prepare) => prepare.prepareStart())`
  // No folder is closed to root.
  const start = spawn(process.execPath, ['-e', script], { cwd: checkout, ...(process.getuid?.() === 0 && { uid: 65_534 }) })
  let said = ''
  start.stderr.on('data', (text) => void (said += text))
  expect(await exitCode(start)).toBe(code)
  expect(said).toContain(message)
  await chmod(at('out'), 0o755)
})
