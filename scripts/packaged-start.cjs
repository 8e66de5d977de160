/** What the executable of a packaged program does: it runs the host of its own version. */
const path = require('node:path')
const { pathToFileURL } = require('node:url')

/** The packing puts the version here. */
const version = PROGRAM_VERSION
const folder = path.dirname(process.execPath)
/** Before an update is in place, its executable lies in the folder of its version. */
const isWaiting = path.basename(folder) === version && path.basename(path.dirname(folder)) === 'versions'
const script = isWaiting ? path.join(folder, 'host/put-in-place.js') : path.join(folder, 'versions', version, 'host/index.js')

// The system puts here what the user typed to start the program.
process.argv[1] = process.execPath
void import(pathToFileURL(script).href)
