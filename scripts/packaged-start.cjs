/**
 * What the executable of a packaged program does: it runs the host beside it. The host's own helper processes start
 * through it too, since `fork` takes the running program and names the script as its first argument.
 */
const path = require('node:path')
const { pathToFileURL } = require('node:url')

const script = process.send ? path.basename(process.argv[2]) : 'index.js'
// The system puts here what the user typed to start the program.
process.argv[1] = process.execPath
void import(pathToFileURL(path.join(path.dirname(process.execPath), 'host', script)).href)
