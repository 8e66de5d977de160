/**
 * `node scripts/help-pictures.mjs WORD …` takes the pictures of the help anew from the running program. With words, only the
 * pictures whose names hold one of them.
 */
import { prepareBrowser, prepareProgram, root } from './prepare.mjs'

await prepareProgram()
process.env.ORVELLE_BROWSER = await prepareBrowser()
process.env.ORVELLE_TEST = 'headless'
const { runnerImport } = await import('vite')
const { takePictures } = (await runnerImport('/scripts/help-pictures/take-pictures.ts', { root, configFile: false, logLevel: 'error' })).module
const failed = await takePictures(process.argv.slice(2))
process.exit(failed > 0 ? 1 : 0)
