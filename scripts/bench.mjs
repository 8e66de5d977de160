/** `npm run bench -- NAME …` measures how fast the program is, and what the same machine can do at best. Without a name it measures everything. */
import { loadavg } from 'node:os'
import { giveUp, prepareBrowser, prepareProgram, root } from './prepare.mjs'

await prepareProgram()
process.env.ORVELLE_BROWSER = await prepareBrowser()
process.env.ORVELLE_TEST = 'headless'
const { runnerImport } = await import('vite')
const { BENCHES } = (await runnerImport('/bench/index.ts', { root, configFile: false, logLevel: 'error' })).module

const names = process.argv.slice(2)
const unknown = names.find((name) => !(name in BENCHES))
if (unknown !== undefined) giveUp(`There is no figure "${unknown}", only ${Object.keys(BENCHES).join(', ')}.`)

const short = (value) => (value >= 100 ? Math.round(value).toLocaleString('en') : value.toPrecision(2))
for (const name of names.length > 0 ? names : Object.keys(BENCHES)) {
  const load = loadavg()[0].toFixed(1)
  const figures = await BENCHES[name]((file) => import(file)).catch((error) => void console.error(`${name}:`, error))
  console.log(`\n${name} (load ${load})`)
  for (const { name: what, value, unit, baseline } of figures ?? []) {
    const ratio = baseline && `${(value / baseline.value).toFixed(2)} × ${baseline.name} (${short(baseline.value)})`
    console.log(`  ${what.padEnd(26)} ${`${short(value)} ${unit}`.padEnd(16)} ${ratio ?? ''}`)
  }
}
process.exit()
