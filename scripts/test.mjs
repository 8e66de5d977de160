/**
 * `npm test` runs all checks, from the types to the whole program, and ends with one line that sums them up. `npm run check` leaves
 * out what needs the built program, and takes half a minute.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { installPackages, prepareBrowser, prepareProgram, root } from './prepare.mjs'

const isQuick = process.argv[2] === 'quick'
await installPackages()

const bin = (name) => path.join(root, 'node_modules', name)
const node = (args, env = {}) =>
  new Promise((resolve) => {
    const child = spawn(process.execPath, args, { cwd: root, stdio: ['ignore', 'pipe', 'pipe'], env: { ...process.env, ...env } })
    let output = ''
    for (const stream of [child.stdout, child.stderr]) stream.on('data', (text) => void (output += text))
    child.once('exit', (code) => resolve({ ok: code === 0, output }))
  })

async function checkImports() {
  const { findImportFaults } = await import('./check-imports.mjs')
  const faults = await findImportFaults()
  return { ok: faults.length === 0, output: faults.join('\n') }
}

const typeCheck = (project) => () => node([bin('typescript/bin/tsc'), '-p', `tsconfig.${project}.json`])
const checks = {
  'types of shared': typeCheck('shared'),
  'types of the host': typeCheck('host'),
  'types of the pages': typeCheck('pages'),
  'types of the tests': typeCheck('tests'),
  lint: () => node([bin('oxlint/bin/oxlint'), '--deny-warnings']),
  imports: checkImports,
}

let passed = 0
let failed = 0
const count = (name, { ok, output }) => {
  console.log(`${ok ? 'passed' : 'FAILED'}  ${name}`)
  if (!ok) console.log(output)
  if (ok) passed += 1
  else failed += 1
}

// These go on beside the tests, and are counted after them, where a fault is seen.
const checked = Promise.all(Object.entries(checks).map(async ([name, check]) => [name, await check()]))
const build = () => prepareProgram().then(() => ({ ok: true }), (error) => ({ ok: false, output: String(error.stack ?? error) }))
const built = isQuick ? undefined : await build()
if (built) count('production build', built)

if (built?.ok !== false) {
  const folder = mkdtempSync(path.join(tmpdir(), 'orvelle-report-'))
  const report = path.join(folder, 'report.json')
  const env = isQuick ? {} : { ORVELLE_BROWSER: await prepareBrowser() }
  const projects = isQuick ? ['--project=toolkit', '--project=unit'] : []
  const run = spawn(
    process.execPath,
    [bin('vitest/vitest.mjs'), 'run', ...projects, '--reporter=default', '--reporter=json', `--outputFile.json=${report}`],
    { cwd: root, stdio: ['ignore', 'inherit', 'inherit'], env: { ...process.env, ...env } },
  )
  const code = await new Promise((resolve) => run.once('exit', resolve))
  if (existsSync(report)) {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
    // A test file that cannot be loaded reports no tests, so it counts as one that failed.
    const unloaded = testResults.filter((file) => file.status === 'failed' && file.assertionResults.length === 0).length
    passed += numPassedTests
    failed += numFailedTests + unloaded
  }
  // The run itself has failed, for instance by an error outside the tests.
  if (code !== 0 && failed === 0) failed = 1
  rmSync(folder, { recursive: true })
}

for (const [name, result] of await checked) count(name, result)

console.log(`${passed} passed, ${failed} failed`)
process.exitCode = failed > 0 ? 1 : 0
