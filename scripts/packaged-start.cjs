/** What the executable of a packaged program does: it runs the host of its own version. */
const { spawn } = require('node:child_process')
const { existsSync, mkdtempSync, writeFileSync } = require('node:fs')
const { tmpdir } = require('node:os')
const path = require('node:path')
const { pathToFileURL } = require('node:url')
const { constants, Script } = require('node:vm')

/** The packing puts the version here. */
const version = PROGRAM_VERSION
const folder = path.dirname(process.execPath)
/** Before an update is in place, its executable lies in the folder of its version. */
const isWaiting = path.basename(folder) === version && path.basename(path.dirname(folder)) === 'versions'
const script = isWaiting ? path.join(folder, 'host/put-in-place.js') : path.join(folder, 'versions', version, 'host/index.js')

// A stick or share that does not answer holds up each thread that reads from it. With Node's four, no other folder would open for minutes.
// On Windows this changes nothing: there Node counts its threads by the environment that it was started with.
process.env.UV_THREADPOOL_SIZE ||= '16'

if (process.env.ORVELLE_FROM_FINDER) {
  // Finder does not start a program again that it has started before and that still runs. So this one ends, and leaves the work to
  // a process that Finder does not know.
  const { ORVELLE_FROM_FINDER: _, ...env } = process.env
  spawn(process.execPath, process.argv.slice(2), { env, detached: true, stdio: 'ignore' }).unref()
} else if (process.platform === 'win32' && !existsSync(script)) {
  // Somebody has put this file alone on the desktop, or opened it inside the archive. After a double click only another program can tell him.
  const message = path.join(mkdtempSync(path.join(tmpdir(), 'orvelle-message-')), 'Orvelle.html')
  const texts = [
    'Orvelle cannot start without the folder “versions” beside it. Unpack the whole archive and start “orvelle.exe” there. On the desktop, put a shortcut to it.',
    'Orvelle, yanındaki “versions” klasörü olmadan başlayamaz. Arşivin tamamını çıkarın ve “orvelle.exe” dosyasını orada başlatın. Masaüstüne bir kısayol koyun.',
  ]
  writeFileSync(message, `<!doctype html><meta charset="utf-8"><title>Orvelle</title><body style="max-width: 40em; margin: 3em auto; font: 18px/1.5 sans-serif"><p>${texts.join('<p>')}`)
  // By its address, Windows finds no file below a folder such as "Müller".
  spawn(path.join(process.env.SystemRoot, 'explorer.exe'), [message], { detached: true, stdio: 'ignore' }).unref()
} else {
  // The system puts here what the user typed to start the program.
  process.argv[1] = process.execPath
  // From Node 26 on, a script inside an executable can itself import nothing but Node's own modules.
  const load = new Script(`import(${JSON.stringify(pathToFileURL(script).href)})`, { importModuleDynamically: constants.USE_MAIN_CONTEXT_DEFAULT_LOADER })
  void load.runInThisContext()
}
