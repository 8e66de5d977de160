/** Makes a program that needs no Node beside it: a copy of Node's own program file with a script inside. */
import { spawnSync } from 'node:child_process'
import { copyFileSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { introduceToWindows } from './introduce-to-windows.mjs'
import { giveUp, root } from './prepare.mjs'

/** Node's program file holds this text. The packing tool changes what follows it, which tells Node that a script is inside. */
const FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2'

function run(program, args) {
  const { status, error, stdout, stderr } = spawnSync(program, args, { encoding: 'utf8' })
  if (status !== 0) giveUp(`${[program, ...args].join(' ')}\n${error?.message ?? stdout + stderr}`)
}

/** Copies `node`, Node's program file for the system on which the executable is to run, and puts the script into it. */
export async function makeExecutable(executable, script, node) {
  const work = mkdtempSync(path.join(tmpdir(), 'orvelle-package-'))
  const inWork = (name) => path.join(work, name)
  writeFileSync(inWork('start.cjs'), script)
  writeFileSync(inWork('config.json'), JSON.stringify({ main: inWork('start.cjs'), output: inWork('start.blob'), disableExperimentalSEAWarning: true }))
  run(process.execPath, ['--experimental-sea-config', inWork('config.json')])
  const isMac = process.platform === 'darwin'
  // The installer of nodejs.org puts the programs for both kinds of Macs into one file, and the packing tool takes only a single program.
  if (isMac) run('ditto', ['--arch', process.arch === 'x64' ? 'x86_64' : process.arch, node, executable])
  else copyFileSync(node, executable)
  if (executable.endsWith('.exe')) await introduceToWindows(executable)
  // The change makes the signature invalid, and a Mac starts only signed programs. So it is removed here and made anew below.
  if (isMac) run('codesign', ['--remove-signature', executable])
  const postject = path.join(root, 'node_modules/postject/dist/cli.js')
  const macArguments = isMac ? ['--macho-segment-name', 'NODE_SEA'] : []
  run(process.execPath, [postject, executable, 'NODE_SEA_BLOB', inWork('start.blob'), '--sentinel-fuse', FUSE, ...macArguments])
  if (isMac) run('codesign', ['--sign', '-', executable])
  rmSync(work, { recursive: true })
}
