/**
 * Makes a fresh checkout ready to start: installs the packages, builds the program and finds a browser. Only the builds may
 * import packages, because these may be missing before.
 */
import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { once } from 'node:events'
import {
  closeSync, constants, existsSync, mkdirSync, mkdtempSync, openSync, readdirSync, readFileSync, rmdirSync, rmSync, statSync, writeFileSync,
} from 'node:fs'
import { createServer } from 'node:net'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { setTimeout as delay } from 'node:timers/promises'

export const root = path.resolve(import.meta.dirname, '..')
/** A JSON file with the addresses and keys of a release. Its build has a folder of its own, beside that of the plain one. */
const settingsFile = process.env.ORVELLE_BUILD_SETTINGS
export const out = path.join(root, 'out', settingsFile ? 'release' : '')

/** Ends the run with a message for the user instead of a stack trace. */
export function giveUp(message) {
  console.error(message)
  process.exit(1)
}

/** What keeps a computer from building sources that may be right. */
class Obstacle extends Error {}

function run(command, args, options = {}) {
  return spawnSync(command, args, { cwd: root, stdio: ['ignore', 'inherit', 'inherit'], ...options }).status === 0
}

/**
 * Answers the function that lifts the lock, or undefined while another process holds it. The system lifts it when its holder
 * ends, in whatever way. The program's own lock does the same, but cannot be used here, because it may not be built yet.
 */
async function takeLock(name) {
  mkdirSync(out, { recursive: true })
  // macOS and Windows open a file for one process alone. Node has no constants for these flags.
  const alone = { darwin: 0x20 | constants.O_NONBLOCK, win32: 0x10000000 }[process.platform]
  try {
    if (alone !== undefined) {
      const file = openSync(path.join(root, `out/.${name}`), constants.O_RDWR | constants.O_CREAT | alone)
      return () => closeSync(file)
    }
    // A name that begins with a zero byte is no file: it ends with the process that listens on it.
    const server = createServer().unref().listen(`\0orvelle-${name}-${createHash('sha256').update(root).digest('hex')}`)
    await once(server, 'listening')
    return () => server.close()
  } catch (error) {
    if (['EADDRINUSE', 'EAGAIN', 'EBUSY'].includes(error.code)) return undefined
    throw error
  }
}

/** When several starts come at once, one prepares the program. The others wait for it and find everything ready. */
async function oneAtATime(work) {
  let release = await takeLock('preparing')
  for (; !release; release = await takeLock('preparing')) await delay(100)
  try {
    return await work()
  } finally {
    release()
  }
}

const installedStamp = path.join(root, 'node_modules', '.installed-lock')
/** Some packages are for one system and processor alone, and the folder may have been copied from another computer. */
const packagesNow = () => createHash('sha256').update(readFileSync(path.join(root, 'package-lock.json'))).update(process.platform + process.arch).digest('hex')
const isInstalled = () => existsSync(installedStamp) && readFileSync(installedStamp, 'utf8') === packagesNow()

/** Whoever interrupts it ends npm, too, which would otherwise go on for half a minute and spoil what the next start installs. */
async function npm(...command) {
  // In many offices a proxy or virus scanner opens encrypted connections. The system knows its certificate, and npm does not.
  const env = { NODE_USE_SYSTEM_CA: '1', ...process.env }
  const options = { cwd: root, env, stdio: ['ignore', 'inherit', 'inherit'] }
  const args = ['--no-progress', '--loglevel=error', ...command]
  // On Windows npm is a script that only a shell can start. Given separate arguments for a shell, Node 24 warns of attacks.
  const running = process.platform === 'win32' ? spawn(`npm ${args.join(' ')}`, { ...options, shell: true }) : spawn('npm', args, options)
  const interrupt = () => {
    running.kill('SIGKILL')
    process.exit(130)
  }
  process.once('SIGINT', interrupt)
  const [status] = await once(running, 'exit').catch(() => [1])
  process.off('SIGINT', interrupt)
  return status === 0
}

async function installMissing() {
  if (isInstalled()) return
  console.log('Installing packages …')
  // Without a connection, or behind a proxy that refuses, npm asks for all packages again and again. So it first asks for one that it
  // has not kept, and if none comes, does with those that it has.
  const patience = ['--fetch-retries=1', '--fetch-retry-mintimeout=1000', '--fetch-timeout=15000']
  const isConnected = await npm('cache', 'add', 'pend', ...patience, '--cache=node_modules/.npm')
  const from = isConnected ? [] : ['--offline', '--loglevel=silent']
  if (!(await npm('ci', ...from)) && !(await npm('install', ...from))) throw new Obstacle('The packages could not be installed; the lines above say why.')
  writeFileSync(installedStamp, packagesNow())
}

export const installPackages = () => oneAtATime(installMissing).catch((error) => giveUp(error.message))

/** The builds replace the name BUILD_SETTINGS in the code by this text. */
const buildSettings = () => (settingsFile ? JSON.stringify(JSON.parse(readFileSync(settingsFile, 'utf8'))) : '{}')

/** Changes whenever one of these files, or a file in one of these folders, is added, removed or written. */
function fingerprint(sources) {
  const hash = createHash('sha256').update(buildSettings())
  const visit = (source) => {
    const stat = statSync(source, { throwIfNoEntry: false })
    if (stat?.isDirectory()) for (const name of readdirSync(source).toSorted()) visit(path.join(source, name))
    else if (stat && !source.includes('.test.')) hash.update(`${source} ${stat.size} ${stat.mtimeMs}\n`)
  }
  for (const source of sources) visit(path.join(root, source))
  return hash.digest('hex')
}

/** What each build of the program depends on. */
const BUILD = ['package.json', 'package-lock.json', 'scripts/prepare.mjs']
const SOURCES = {
  host: [...BUILD, 'main', 'bridge', 'shared', 'workers/header-parse', 'resources'],
  pages: [...BUILD, 'renderer', 'bridge', 'shared', 'workers', 'resources', 'public', 'index.html', 'library-corrections', 'vite.config.ts'],
  example: ['scripts/help-pictures/exams.ts', 'scripts/help-pictures/phantom.ts', 'scripts/help-pictures/shapes.ts', 'tests/dicom'],
}
const stampOf = (name) => path.join(out, name, '.sources')
const sourcesNow = (name) => fingerprint(SOURCES[name])
const isBuilt = (name) => existsSync(stampOf(name))
const isUpToDate = (name) => isBuilt(name) && readFileSync(stampOf(name), 'utf8') === sourcesNow(name)

/** New computers with Windows 11, and many hospitals, load no program file that its maker has not signed. The builds need one. */
function tellIfBlocked(error) {
  const causes = []
  for (let cause = error; cause; cause = cause.cause) causes.push(cause.message)
  const refusal = causes.find((message) => !message.startsWith('Cannot find'))
  if (!error.message.startsWith('Cannot find native binding') || !refusal) throw error
  throw new Obstacle(`This computer does not load a file that the build needs. On Windows, "Smart App Control" or an administrator may have blocked it.
Start Orvelle on another computer, and copy the folder "out" from there into "${root}".\n${refusal}`)
}

/** Builds into a new folder. What is complete there replaces the old builds at once, so that those of one version stay together. */
async function buildStale(builds) {
  if (root.includes('#')) throw new Obstacle(`The name "${root}" holds a "#". Move Orvelle to another folder.`)
  const stale = Object.keys(builds).filter((name) => !isUpToDate(name))
  const fresh = path.join(out, `.build-${process.pid}`)
  try {
    for (const name of stale) {
      const sources = sourcesNow(name)
      console.log(`Building ${name} …`)
      await builds[name](path.join(fresh, name)).catch(tellIfBlocked)
      writeFileSync(path.join(fresh, name, '.sources'), sources)
    }
    // The host that has just been built brings along how it renames folders that a virus scanner still holds.
    const host = path.join(stale.includes('host') ? fresh : out, 'host')
    const { renameFolder } = await import(pathToFileURL(path.join(host, 'retry-while-busy.js')).href)
    for (const name of stale) {
      if (existsSync(path.join(out, name))) await renameFolder(path.join(out, name), path.join(fresh, `old-${name}`))
      await renameFolder(path.join(fresh, name), path.join(out, name))
    }
  } finally {
    rmSync(fresh, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function buildHost(dir) {
  const { rolldown } = await import('rolldown')
  const transform = { define: { BUILD_SETTINGS: buildSettings() } }
  const bundle = async (input, format, platform) => {
    const built = await rolldown({ cwd: root, input, platform, transform, logLevel: 'warn' })
    await built.write({ dir, format, minify: false, sourcemap: platform === 'node', codeSplitting: format === 'esm' })
    await built.close()
  }
  const programs = {
    index: 'main/index.ts',
    'find-browser': 'main/platform/browser/find-browser.ts',
    'retry-while-busy': 'main/core/retry-while-busy.ts',
    'put-in-place': 'main/update/put-in-place.ts',
    'publish-release': 'main/update/publish-release.ts',
    'header-parse': 'workers/header-parse/header-worker.ts',
    'read-object': 'main/readers/object-worker.ts',
  }
  await bundle(programs, 'esm', 'node')
  for (const script of ['page-connect', 'page-prompt']) await bundle({ [script]: `bridge/${script}.ts` }, 'iife', 'browser')
}

async function buildPages(outDir) {
  // A test runner sets NODE_ENV to "test", which would make a slower development build.
  process.env.NODE_ENV = 'production'
  const { build } = await import('vite')
  const define = { BUILD_SETTINGS: buildSettings() }
  await build({ root, configFile: path.join(root, 'vite.config.ts'), logLevel: 'error', define, build: { outDir, emptyOutDir: true } })
}

/** Somebody else may have installed the program, in a folder that its user can only read. */
function checkFolder() {
  try {
    mkdirSync(out, { recursive: true })
    rmdirSync(mkdtempSync(path.join(out, '.try-')))
  } catch {
    throw new Obstacle(`You may not write to "${out}". Start Orvelle once as somebody who may, or copy its folder to a place of your own.`)
  }
}

/** Builds what has changed. `more` are functions that build what else is needed, by their names in `SOURCES`. */
export async function prepareProgram(more = {}, isStart = false) {
  const builds = { host: buildHost, pages: buildPages, ...more }
  const names = Object.keys(builds)
  const isReady = () => isInstalled() && names.every(isUpToDate)
  // What is ready does not wait for another build, such as that of a release.
  if (isReady()) return
  try {
    checkFolder()
    await oneAtATime(async () => {
      if (isReady()) return
      if (isStart && names.every(isBuilt) && !(await takeLock('running'))) throw new Obstacle('What has changed shows once all its windows are closed.')
      await installMissing()
      await buildStale(builds)
    })
  } catch (error) {
    if (!(error instanceof Obstacle)) throw error
    if (!isStart || !names.every(isBuilt)) giveUp(`Orvelle could not be built. ${error.message}`)
    console.warn(`Orvelle runs as it was last built. ${error.message}`)
  }
}

let start

/**
 * Where the computer cannot build, a start takes what was built before. From then on it keeps a lock until the program ends, because
 * open windows still need the files of their build. The example has prepared its start already.
 */
export const prepareStart = (more) => (start ??= prepareProgram(more, true).then(() => takeLock('running').catch(() => {})))

function isDebianAsRoot() {
  return process.platform === 'linux' && process.getuid() === 0 && existsSync('/usr/bin/apt-get')
}

/** Finds the browser that shows the windows, and installs one on systems where that needs no question to the user. */
export async function prepareBrowser() {
  const { findBrowser } = await import('../out/host/find-browser.js')
  let browser = findBrowser()
  if (!browser && isDebianAsRoot()) {
    console.log('Installing chromium …')
    // The system installs one thing at a time, and another checkout may need the browser at the same moment.
    const aptGet = (...options) => run('flock', ['/usr/bin/apt-get', 'apt-get', ...options], { env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } })
    aptGet('update', '-q')
    // Without the fonts the browser shows no text, and without the graphics libraries it draws slowly.
    const packages = ['chromium', 'fonts-liberation', 'libegl1', 'libgl1-mesa-dri']
    aptGet('install', '-y', '-q', '--no-install-recommends', ...packages)
    browser = findBrowser()
  }
  return browser ?? giveUp('Orvelle shows its windows with Chrome, Edge or Chromium: install one of them (not as a Flatpak), or set ORVELLE_BROWSER to its program file.')
}
