/** `npm start -- PATH` opens the viewer, with the folder or file if one is given. */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { giveUp, prepareBrowser, prepareStart } from './prepare.mjs'

// Windows hands over "D:\" as D:" and the program itself opens that, too.
const isThere = (argument) => existsSync(argument) || existsSync(argument.replace(/"$/, path.sep))
const given = process.argv.slice(2).filter(Boolean)
const missing = given.find((argument) => !isThere(argument))
if (missing?.startsWith('-')) giveUp(`There is no file or folder "${missing}", and Orvelle has no options. Start it with: npm start -- PATH`)
if (missing !== undefined) giveUp(`There is no file or folder "${missing}".`)
// The program takes what begins with a dash for an option of the system's, and would open nothing.
process.argv.splice(2, Infinity, ...given.map((argument) => (argument.startsWith('-') ? path.resolve(argument) : argument)))
if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY && !process.env.ORVELLE_TEST) {
  giveUp('There is no display to open a window on. Start it from a desktop session, or on a virtual display: xvfb-run npm start -- PATH')
}

await prepareStart()
await prepareBrowser()
await import('../out/host/index.js')
