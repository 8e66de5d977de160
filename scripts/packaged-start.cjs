/** What the executable of a packaged program does: it runs the host beside it. */
const path = require('node:path')
const { pathToFileURL } = require('node:url')

// The system puts here what the user typed to start the program.
process.argv[1] = process.execPath
void import(pathToFileURL(path.join(path.dirname(process.execPath), 'host/index.js')).href)
