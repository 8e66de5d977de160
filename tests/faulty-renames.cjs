/**
 * NODE_OPTIONS loads this into a packaged program, where it watches the renames in the program's own folder. It kills the
 * program just before one of them, or lets none replace the file of a running program, as is the rule on Windows.
 */
const fs = require('node:fs')
const { syncBuiltinESMExports } = require('node:module')

const { TEST_PROGRAM_FOLDER: folder, TEST_KILLED_AT_RENAME: killedAt, TEST_KEEPS_RUNNING_PROGRAMS: keepsRunningPrograms } = process.env
let renames = 0

function programOf(processId) {
  try {
    return fs.readlinkSync(`/proc/${processId}/exe`)
  } catch {
    return undefined
  }
}

function beforeRename(target) {
  if (!target.startsWith(`${folder}/`)) return
  if (++renames === Number(killedAt)) process.kill(process.pid, 'SIGKILL')
  const isRunning = () => fs.readdirSync('/proc').some((name) => /^\d+$/.test(name) && programOf(name) === target)
  if (keepsRunningPrograms && isRunning()) throw Object.assign(new Error('EPERM: operation not permitted, rename'), { code: 'EPERM' })
}

const { renameSync } = fs
fs.renameSync = (from, to) => {
  beforeRename(to)
  renameSync(from, to)
}
const { rename } = fs.promises
fs.promises.rename = async (from, to) => {
  beforeRename(to)
  await rename(from, to)
}
syncBuiltinESMExports()
