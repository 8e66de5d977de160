/**
 * `npm start` and the other commands begin here. An older Node cannot even read their scripts and would print a stack trace, so
 * this file keeps to what every version understands.
 */
const { engines } = require('../package.json')

const [major, minor] = process.versions.node.split('.').map(Number)
const isEnough = engines.node.split(' || ').some((range) => {
  const [from, fromMinor] = range.match(/\d+/g).map(Number)
  return major === from ? minor >= fromMinor : major > from && range.startsWith('>=')
})
if (!isEnough) {
  console.error(`Orvelle needs Node ${engines.node.match(/\d+\.\d+/g).join(', ')} or newer, and this is Node ${process.versions.node}.`)
  process.exit(1)
}

// A stick or share that does not answer holds up each thread that reads from it. With Node's four, no other folder would open for minutes.
process.env.UV_THREADPOOL_SIZE = process.env.UV_THREADPOOL_SIZE || '16'
const [command] = process.argv.splice(2, 1)
void import(`./${command}.mjs`)
