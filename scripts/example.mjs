/** `npm run example` opens a computed head, for whoever has no images at hand. The pictures of the help show the same one. */
import { existsSync, renameSync, rmSync } from 'node:fs'
import path from 'node:path'
import { oneAtATime, out, prepareProgram, root } from './prepare.mjs'

await prepareProgram()
const folder = path.join(out, 'example')
async function compute() {
  if (existsSync(folder)) return
  console.log('Computing a head …')
  const { runnerImport } = await import('vite')
  const { writeExam } = (await runnerImport('/scripts/help-pictures/exams.ts', { root, configFile: false, logLevel: 'error' })).module
  const unfinished = `${folder}.part`
  rmSync(unfinished, { recursive: true, force: true })
  await writeExam(unfinished, 'heads')
  renameSync(unfinished, folder)
}
if (!existsSync(folder)) await oneAtATime(compute)
process.argv.push(folder)
await import('./start.mjs')
