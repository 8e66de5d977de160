/**
 * `npm run package -- FOLDER` makes a folder, by default "out/orvelle", with a program that needs neither npm nor Node. When
 * ORVELLE_SIGNING_KEY names the file of a private key, a second folder, "FOLDER-update", holds what the update server offers.
 */
import { existsSync, rmSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { makeProgram } from './make-program.mjs'
import { giveUp, out, prepareProgram } from './prepare.mjs'

const signingKey = process.env.ORVELLE_SIGNING_KEY
const [given] = process.argv.slice(2)
const folder = given ? path.resolve(given) : path.join(out, 'orvelle')
const update = `${folder}-update`
for (const made of [folder, update]) if (given && existsSync(made)) giveUp(`"${made}" exists already.`)
if (signingKey && !existsSync(signingKey)) giveUp('ORVELLE_SIGNING_KEY names no file.')

await prepareProgram()
for (const made of [folder, update]) rmSync(made, { recursive: true, force: true })
const program = await makeProgram(folder)
console.log(`The program is ready: ${program}`)
if (signingKey) {
  const { publishRelease } = await import(pathToFileURL(path.join(out, 'host/publish-release.js')).href)
  await publishRelease(path.dirname(program), update, signingKey).catch((error) => giveUp(`The update could not be signed: ${error.message}`))
  console.log(`The signed update is ready: ${update}`)
}
