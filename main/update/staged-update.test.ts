import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { putInPlace, removeUpdateLeftovers, stageUpdate } from './staged-update.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** Counts the changes of files. From the one that is named here on, none happens any more, as if the power had failed. */
const power = vi.hoisted(() => ({ changes: 0, failsAt: Infinity }))

const withPower = vi.hoisted(() => <T extends object>(module: T, names: readonly string[]): T => {
  const copy = { ...module } as Record<string, unknown>
  for (const name of names) {
    const change = copy[name] as (...args: unknown[]) => unknown
    copy[name] = (...args: unknown[]) => {
      if (++power.changes >= power.failsAt) throw new Error('The power has failed')
      return change(...args)
    }
  }
  return copy as T
})
vi.mock('node:fs', async (original) => withPower(await original<object>(), ['renameSync', 'createWriteStream']))
vi.mock('node:fs/promises', async (original) => withPower(await original<object>(), ['mkdir', 'mkdtemp', 'rename', 'rm', 'utimes']))

let folder: string
let application: string
let archive: string

const at = (version: string) => ({ applicationFolder: application, program: 'program', version })

beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'orvelle-staged-'))
  archive = path.join(folder, 'new.zip')
  const zip = new ZipFile()
  const files = { program: '2.0.0', 'versions/2.0.0/host/index.js': '2.0.0', 'versions/2.0.0/pages/index.html': '2.0.0' }
  for (const [name, text] of Object.entries(files)) zip.addBuffer(Buffer.from(text), name, { mode: 0o100755 })
  zip.end()
  await writeFile(archive, await buffer(zip.outputStream))
})
afterAll(() => rm(folder, { recursive: true, force: true }))

async function write(name: string, text: string): Promise<void> {
  const file = path.join(application, name)
  await mkdir(path.dirname(file), { recursive: true })
  await writeFile(file, text)
}

beforeEach(async () => {
  application = await mkdtemp(path.join(folder, 'application-'))
  await installOld()
})

async function installOld(): Promise<void> {
  await rm(application, { recursive: true, force: true })
  for (const name of ['program', 'versions/1.0.0/host/index.js', 'versions/1.0.0/pages/index.html']) await write(name, '1.0.0')
  await write('letter.txt', 'mine')
}

/** The version that starts, all of whose files must be there. */
async function startedVersion(): Promise<string> {
  const version = await readFile(path.join(application, 'program'), 'utf8')
  for (const file of ['host/index.js', 'pages/index.html']) {
    expect(await readFile(path.join(application, 'versions', version, file), 'utf8')).toBe(version)
  }
  return version
}

async function age(...names: string[]): Promise<void> {
  const past = new Date(Date.now() - 2 * DAY_MS)
  for (const name of names) await utimes(path.join(application, 'versions', name), past, past)
}

const removeLeftovers = (running: string) => removeUpdateLeftovers(at(running), path.join(folder, 'downloads'))

async function install(): Promise<void> {
  await stageUpdate(archive, at('2.0.0'))
  putInPlace(at('2.0.0'))
}

const nothing = async () => {}
const stageAndForget = async () => {
  await stageUpdate(archive, at('2.0.0'))
  await age('2.0.0')
}
const installAndAge = async () => {
  await install()
  await age('1.0.0')
}

it.each([
  ['an update', nothing, install],
  ['the update of a second copy that still runs the old version', install, install],
  ['the removal of the old version', installAndAge, () => removeLeftovers('2.0.0')],
  ['the removal of an update that nobody has installed', stageAndForget, () => removeLeftovers('1.0.0')],
])('leaves a whole program and a way to the new one when the power fails during %s', async (_, prepare, work) => {
  for (let failsAt = 1, hasFailed = true; hasFailed; failsAt++) {
    await installOld()
    await prepare()
    Object.assign(power, { changes: 0, failsAt })
    hasFailed = await work().then(() => false, () => true)
    power.failsAt = Infinity
    const version = await startedVersion()
    await removeLeftovers(version)
    expect(await startedVersion()).toBe(version)
    if (version === '1.0.0') await install()
    expect(await startedVersion()).toBe('2.0.0')
    await age(...(await readdir(path.join(application, 'versions'))))
    await removeLeftovers('2.0.0')
    expect(await readdir(path.join(application, 'versions'))).toEqual(['2.0.0'])
    expect(await startedVersion()).toBe('2.0.0')
    expect(await readFile(path.join(application, 'letter.txt'), 'utf8')).toBe('mine')
  }
})

it('leaves alone for a day what another copy of the program may run or install', async () => {
  await stageUpdate(archive, at('2.0.0'))
  await removeLeftovers('1.0.0')
  putInPlace(at('2.0.0'))
  await removeLeftovers('2.0.0')
  expect(await readdir(path.join(application, 'versions'))).toEqual(['1.0.0', '2.0.0'])
})

it('takes no archive of another version', async () => {
  await expect(stageUpdate(archive, at('3.0.0'))).rejects.toThrow('no program of version 3.0.0')
  expect(await readdir(path.join(application, 'versions'))).toEqual(['1.0.0'])
})
