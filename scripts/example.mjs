/** `npm run example` opens a computed head, for whoever has no images at hand. The pictures of the help show the same one. */
import path from 'node:path'
import { out, prepareStart, root } from './prepare.mjs'

async function computeHead(folder) {
  const { runnerImport } = await import('vite')
  const { writeExam } = (await runnerImport('/scripts/help-pictures/exams.ts', { root, configFile: false, logLevel: 'error' })).module
  await writeExam(path.join(folder, 'heads'), 'heads')
}

await prepareStart({ example: computeHead })
process.argv.push(path.join(out, 'example', 'heads'))
await import('./start.mjs')
