/**
 * `npm run package -- FOLDER` makes a folder, by default "out/orvelle", with a program that needs neither npm nor Node. When
 * ORVELLE_SIGNING_KEY names the file of a private key, a second folder, "FOLDER-update", holds what the update server offers.
 */
import { spawnSync } from 'node:child_process'
import { copyFileSync, cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { giveUp, out, prepareProgram, root } from './prepare.mjs'

/** Node's program file holds this text. The packing tool changes what follows it, which tells Node that a script is inside. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2'

function run(program, args) {
  const { status, error, stdout, stderr } = spawnSync(program, args, { encoding: 'utf8' })
  if (status !== 0) giveUp(`${[program, ...args].join(' ')}\n${error?.message ?? stdout + stderr}`)
}

/** Copies Node's own program file and puts the start script into it. */
function makeExecutable(executable) {
  const work = mkdtempSync(path.join(tmpdir(), 'orvelle-package-'))
  const inWork = (name) => path.join(work, name)
  const start = readFileSync(path.join(root, 'scripts/packaged-start.cjs'), 'utf8')
  writeFileSync(inWork('start.cjs'), start.replace('PROGRAM_VERSION', JSON.stringify(version)))
  writeFileSync(inWork('config.json'), JSON.stringify({ main: inWork('start.cjs'), output: inWork('start.blob'), disableExperimentalSEAWarning: true }))
  run(process.execPath, ['--experimental-sea-config', inWork('config.json')])
  copyFileSync(process.execPath, executable)
  const isMac = process.platform === 'darwin'
  // The change makes the signature invalid, and a Mac starts only signed programs. So it is removed here and made anew below.
  if (isMac) run('codesign', ['--remove-signature', executable])
  const postject = path.join(root, 'node_modules/postject/dist/cli.js')
  const macArguments = isMac ? ['--macho-segment-name', 'NODE_SEA'] : []
  run(process.execPath, [postject, executable, 'NODE_SEA_BLOB', inWork('start.blob'), '--sentinel-fuse', FUSE, ...macArguments])
  if (isMac) run('codesign', ['--sign', '-', executable])
  rmSync(work, { recursive: true })
}

/** The licences of all packages that the program contains. They demand to be passed on with it. */
function collectLicences() {
  const { packages } = JSON.parse(readFileSync(path.join(root, 'package-lock.json'), 'utf8'))
  const passedOn = Object.entries(packages).filter(([folder, { dev }]) => folder !== '' && !dev && existsSync(path.join(root, folder)))
  const textIn = (folder) => {
    const name = existsSync(folder) && readdirSync(folder).find((file) => /^licen[cs]e/i.test(file))
    return name && readFileSync(path.join(folder, name), 'utf8').trim()
  }
  const nodeFolder = path.dirname(process.execPath)
  const node = textIn(nodeFolder) || textIn(path.join(nodeFolder, '..')) || textIn('/usr/share/doc/nodejs')
  return [
    ['Node.js', node || 'https://github.com/nodejs/node/blob/main/LICENSE'],
    ...passedOn.map(([folder, { version, license }]) => [`${folder.replace(/^.*node_modules\//, '')} ${version}`, textIn(path.join(root, folder)) || license]),
  ].map(([name, text]) => `${name}\n\n${text}\n`).join(`\n${'-'.repeat(80)}\n\n`)
}

const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
const signingKey = process.env.ORVELLE_SIGNING_KEY
const [given] = process.argv.slice(2)
const folder = given ? path.resolve(given) : path.join(out, 'orvelle')
const update = `${folder}-update`
for (const made of [folder, update]) if (given && existsSync(made)) giveUp(`"${made}" exists already.`)
if (signingKey && !existsSync(signingKey)) giveUp('ORVELLE_SIGNING_KEY names no file.')

await prepareProgram()
for (const made of [folder, update]) rmSync(made, { recursive: true, force: true })
// An update adds the folder of its version, and then replaces the executable, which knows its own.
const versionFolder = path.join(folder, 'versions', version)
mkdirSync(versionFolder, { recursive: true })
for (const part of ['host', 'pages']) {
  const isNeeded = (file) => !file.endsWith('.map') && path.basename(file) !== '.sources'
  cpSync(path.join(out, part), path.join(versionFolder, part), { recursive: true, filter: isNeeded })
}
// Without this file Node would take the scripts in the folder for CommonJS.
writeFileSync(path.join(versionFolder, 'host/package.json'), '{ "type": "module" }\n')
writeFileSync(path.join(versionFolder, 'licences.txt'), collectLicences())
const executable = path.join(folder, process.platform === 'win32' ? 'orvelle.exe' : 'orvelle')
makeExecutable(executable)
console.log(`The program is ready: ${executable}`)
if (signingKey) {
  const { publishRelease } = await import(pathToFileURL(path.join(out, 'host/publish-release.js')).href)
  await publishRelease(folder, update, signingKey).catch((error) => giveUp(`The update could not be signed: ${error.message}`))
  console.log(`The signed update is ready: ${update}`)
}
