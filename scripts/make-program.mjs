/** Puts the built program and Node together to a folder that needs neither npm nor an installed Node. */
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { makeExecutable } from './make-executable.mjs'
import { makeMacApp } from './make-mac-app.mjs'
import { out, root } from './prepare.mjs'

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

/** Answers the path of the executable. `node` is the program file of the Node that goes into it, and says for which system it is. */
export async function makeProgram(folder, node = process.execPath) {
  const { version } = JSON.parse(readFileSync(path.join(root, 'package.json'), 'utf8'))
  const home = process.platform === 'darwin' ? makeMacApp(folder, version) : folder
  // An update adds the folder of its version, and then replaces the executable, which knows its own.
  const versionFolder = path.join(home, 'versions', version)
  mkdirSync(versionFolder, { recursive: true })
  for (const part of ['host', 'pages']) {
    const isNeeded = (file) => !file.endsWith('.map') && path.basename(file) !== '.sources'
    cpSync(path.join(out, part), path.join(versionFolder, part), { recursive: true, filter: isNeeded })
  }
  // Without this file Node would take the scripts in the folder for CommonJS.
  writeFileSync(path.join(versionFolder, 'host/package.json'), '{ "type": "module" }\n')
  writeFileSync(path.join(versionFolder, 'licences.txt'), collectLicences())
  const name = `orvelle${path.extname(node)}`
  const start = readFileSync(path.join(root, 'scripts/packaged-start.cjs'), 'utf8')
  // macOS would sign an executable together with the application around it, which an update changes. So it comes there only afterwards.
  await makeExecutable(path.join(folder, name), start.replace('PROGRAM_VERSION', JSON.stringify(version)), node)
  const executable = path.join(home, name)
  renameSync(path.join(folder, name), executable)
  return executable
}
