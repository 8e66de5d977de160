/** Stands in for the browser when Windows is tried on Linux: hands its arguments and its debugging pipe on to scripts/windows.mjs. */
const { connect, Socket } = require('node:net')

const [port, secret] = process.env.ORVELLE_WINDOWS_BROWSER.split(' ')
const browser = connect(Number(port), '127.0.0.1')
browser.write(`${JSON.stringify([secret, ...process.argv.slice(2)])}\0`)
new Socket({ fd: 3 }).pipe(browser)
browser.pipe(new Socket({ fd: 4 }))
browser.on('error', () => process.exit(1)).on('close', () => process.exit())
