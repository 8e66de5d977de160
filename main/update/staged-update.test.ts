/*
 * Runs staging, putting in place and cleaning up on real folders and small ZIP archives. Each test
 * starts with version 1.0.0 installed in a new application folder, and every file holds the text
 * of its release, so `started` can tell whether the files belong together. Two pieces of shared
 * state stand in for the outside world: `used` names the versions that other copies run, and
 * `power` makes changes of files fail from a chosen one on. The age of folders is set by hand,
 * because cleaning up goes by their modification time.
 */
import { mkdir, mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { buffer } from 'node:stream/consumers'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { ZipFile } from 'yazl'
import { newestVersion, putInPlace, removeUpdateLeftovers, stageUpdate } from './staged-update.ts'

const DAY_MS = 24 * 60 * 60 * 1000

/** The versions that running copies of the program use. */
const used = vi.hoisted(() => new Set<string>())
vi.mock('./file-use.ts', () => ({ isInUse: (file: string) => [...used].some((version) => file.includes(`/versions/${version}/`)) }))

/** Counts the changes of files. From the one that is named here on, none happens any more, as if the power had failed. */
const power = vi.hoisted(() => ({ changes: 0, failsAt: Infinity }))

/**
 * Hoisted because the mock factories, which use it, are moved above the imports and run before
 * ordinary constants exist.
 */
const withPower = vi.hoisted(() => <T extends object>(module: T, names: readonly string[]): T => {
  const copy = { ...module } as Record<string, unknown>
  for (const name of names) {
    const change = copy[name] as (...args: unknown[]) => unknown
    copy[name] = (...args: unknown[]) => {
      // Later changes fail too, so neither the cleanup in a `finally` nor a step after a caught
      // error can still do anything, just as without power.
      if (++power.changes >= power.failsAt) throw new Error('The power has failed')
      return change(...args)
    }
  }
  return copy as T
})
// The helpers of this test use some of these functions as well, so `failsAt` must be Infinity
// again before they run.
vi.mock('node:fs', async (original) => withPower(await original<object>(), ['renameSync', 'utimesSync', 'createWriteStream']))
vi.mock('node:fs/promises', async (original) => withPower(await original<object>(), ['mkdir', 'mkdtemp', 'rename', 'rm', 'utimes']))

let folder: string
let application: string
const installation = () => ({ applicationFolder: application, program: 'program' })

/** The same version may be published more than once, each time with other files. */
async function archiveOf(version: string, text = version): Promise<string> {
  const archive = path.join(folder, `${text}.zip`)
  const zip = new ZipFile()
  // The mode marks a regular file that may be executed. Unpacking refuses other kinds of entries,
  // and `stageUpdate` demands a program that can be run.
  for (const name of ['program', ...filesOf(version)]) zip.addBuffer(Buffer.from(text), name, { mode: 0o100755 })
  zip.end()
  await writeFile(archive, await buffer(zip.outputStream))
  return archive
}
const filesOf = (version: string) => ['host/put-in-place.js', 'pages/index.html'].map((name) => `versions/${version}/${name}`)

beforeAll(async () => void (folder = await mkdtemp(path.join(tmpdir(), 'orvelle-staged-'))))
afterAll(() => rm(folder, { recursive: true, force: true }))

async function write(name: string, text: string): Promise<void> {
  const file = path.join(application, name)
  await mkdir(path.dirname(file), { recursive: true })
  await writeFile(file, text)
}

beforeEach(async () => {
  used.clear()
  application = await mkdtemp(path.join(folder, 'application-'))
  await installOld()
})

async function installOld(): Promise<void> {
  await rm(application, { recursive: true, force: true })
  for (const name of ['program', ...filesOf('1.0.0')]) await write(name, '1.0.0')
  await write('letter.txt', 'mine')
}

/** The program that starts, all of whose files must be there and belong together. */
async function started(): Promise<string> {
  const text = await readFile(path.join(application, 'program'), 'utf8')
  // The first word names the folder, but the whole text must match. With "2.0.0 first" in the
  // program, a page that says "2.0.0 second" is found out.
  for (const file of filesOf(text.split(' ')[0]!)) expect(await readFile(path.join(application, file), 'utf8')).toBe(text)
  return text
}

const versions = () => readdir(path.join(application, 'versions'))

async function age(...names: string[]): Promise<void> {
  // Two days are beyond the one day for which unused versions are kept.
  const past = new Date(Date.now() - 2 * DAY_MS)
  for (const name of names) await utimes(path.join(application, 'versions', name), past, past)
}

const stage = async (version: string, text?: string) => stageUpdate(await archiveOf(version, text), installation(), version)
const removeLeftovers = (running: string) => removeUpdateLeftovers(installation(), running, path.join(folder, 'downloads'))

async function install(): Promise<void> {
  await stage('2.0.0')
  putInPlace(installation())
}

const nothing = async () => {}
/**
 * Ageing comes last, because putting 2.0.0 in place gives the replaced 1.0.0 a fresh time.
 */
const installAndAge = async () => {
  await install()
  await age('1.0.0')
}
/**
 * 1.5.0 is never put in place here, so its folder still holds its program's file when it is to be
 * removed.
 */
const overtakeAndAge = async () => {
  await stage('1.5.0')
  await install()
  await age('1.0.0', '1.5.0')
}

it.each([
  ['an update', nothing, install],
  ['the update of a second copy that still runs the old version', install, install],
  ['the removal of the old version', installAndAge, () => removeLeftovers('2.0.0')],
  ['the removal of an update that a newer one has overtaken', overtakeAndAge, () => removeLeftovers('2.0.0')],
])('leaves a whole program and a way to the new one when the power fails during %s', async (_, prepare, work) => {
  // Each round fails one change later than the one before. The loop ends with the first round in
  // which the work gets through, so every change has been the failing one once.
  for (let failsAt = 1, hasFailed = true; hasFailed; failsAt++) {
    await installOld()
    await prepare()
    Object.assign(power, { changes: 0, failsAt })
    hasFailed = await work().then(() => false, () => true)
    power.failsAt = Infinity
    const version = await started()
    // What the next start does after the power cut, with whichever version is found in place.
    await removeLeftovers(version)
    expect(await started()).toBe(version)
    if (version === '1.0.0') await install()
    expect(await started()).toBe('2.0.0')
    // Makes half-unpacked and half-removed folders old enough to go as well, so that only the
    // version that runs may remain.
    await age(...(await versions()))
    await removeLeftovers('2.0.0')
    expect(await versions()).toEqual(['2.0.0'])
    expect(await started()).toBe('2.0.0')
    expect(await readFile(path.join(application, 'letter.txt'), 'utf8')).toBe('mine')
  }
})

it('never lets an older update replace a newer one, in whatever order copies of the program fetch them and end', async () => {
  // Compared as texts, "2.0.0" would come after "10.0.0", so these two also show that versions are
  // compared by their numbers.
  for (const order of [['2.0.0', '10.0.0'], ['10.0.0', '2.0.0']]) {
    await installOld()
    for (const version of order) await stage(version)
    // Every copy puts an update in place when it ends. The second finds the newest already moved,
    // and must not fall back to 2.0.0, whose file still waits.
    for (const _copy of order) {
      putInPlace(installation())
      expect(await started()).toBe('10.0.0')
    }
    await stage('3.0.0')
    putInPlace(installation())
    expect([await started(), newestVersion(application)]).toEqual(['10.0.0', '10.0.0'])
  }
})

it('mixes nothing of a version that has been published twice', async () => {
  await stage('2.0.0', '2.0.0 first')
  await stage('2.0.0', '2.0.0 second')
  putInPlace(installation())
  expect(await started()).toBe('2.0.0 first')
  // The program's file has left the folder by now, but the version still counts as there, so the
  // second archive is discarded again.
  await stage('2.0.0', '2.0.0 second')
  putInPlace(installation())
  expect(await started()).toBe('2.0.0 first')
})

it('keeps what a copy of the program runs or may just be starting, and the update that waits, however old they are', async () => {
  used.add('1.0.0')
  await stage('1.5.0')
  await age('1.0.0', '1.5.0')
  // 1.5.0 is old and unused, and stays only because it is the update that waits.
  await removeLeftovers('1.0.0')
  putInPlace(installation())
  expect(await started()).toBe('1.5.0')
  await age('1.0.0', '1.5.0')
  // Replacing 1.5.0 renews its time, which keeps it for another day, while 1.0.0 is old and stays
  // only because it is in use.
  await install()
  await removeLeftovers('2.0.0')
  expect(await versions()).toEqual(['1.0.0', '1.5.0', '2.0.0'])
  used.clear()
  await age('1.0.0', '1.5.0')
  await removeLeftovers('2.0.0')
  expect(await versions()).toEqual(['2.0.0'])
})

it('leaves alone what the user keeps beside the versions', async () => {
  // Two names are valid versions but lack the file that marks one, and 9.0.0 would even be the
  // newest. The name `.removed-thesis` does not fit the pattern of temporary folders.
  const files = ['0.9.0/thesis.txt', '9.0.0/thesis.txt', 'old/thesis.txt', '.removed-thesis/thesis.txt', 'thesis.txt']
  for (const file of files) await write(`versions/${file}`, 'mine')
  // Made old, so that it is not their recent time that protects them.
  await age(...files.map((file) => file.split('/')[0]!))
  await removeLeftovers('1.0.0')
  await install()
  expect(await started()).toBe('2.0.0')
  for (const file of files) expect(await readFile(path.join(application, 'versions', file), 'utf8')).toBe('mine')
})

it('takes no archive of another version', async () => {
  const archive = await archiveOf('2.0.0')
  await expect(stageUpdate(archive, installation(), '3.0.0')).rejects.toThrow('no program of version 3.0.0')
  // The folder for unpacking is gone too, although staging failed.
  expect(await versions()).toEqual(['1.0.0'])
})
