/** How fast a folder is scanned, against plain reads of the same files and, where it is installed, gdcmscanner. */
import { execFile } from 'node:child_process'
import { closeSync, openSync, readSync } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { rolldown } from 'rolldown'

const SERIES = 50
const SLICES = 200
const READ_BYTES = 16 * 1024
/** Of the tags that a scan reads, those that a study list could not do without. */
const TAGS = ['0010,0010', '0010,0020', '0020,000d', '0020,000e', '0008,0018', '0008,0060', '0020,0013', '0020,0032', '0020,0037', '0028,0030']

const root = path.resolve(import.meta.dirname, '..')

/**
 * Bundles a TypeScript source into one module that Node can import, and answers its address as a
 * file URL. The name decides what the file is called in the folder.
 */
async function load(folder, name, source) {
  const file = path.join(folder, `${name}.js`)
  const bundle = await rolldown({ cwd: root, input: source, platform: 'node', logLevel: 'silent' })
  await bundle.write({ file, format: 'esm' })
  await bundle.close()
  return pathToFileURL(file).href
}

async function filesPerSecond(work) {
  const start = performance.now()
  await work()
  // There are 50 × 200 = 10,000 files, so work that takes 2000 ms gives 5000 files a second.
  return Math.round((SERIES * SLICES * 1000) / (performance.now() - start))
}

/** Answers lines of a name and a figure, in files a second. */
export async function benchScan() {
  const folder = await mkdtemp(path.join(tmpdir(), 'orvelle-bench-'))
  try {
    const images = path.join(folder, 'images')
    // The helpers that write the images are TypeScript as well, so they go through the same build
    // before they can be imported.
    const { makeSeries } = await import(await load(folder, 'make-series', 'tests/dicom/make-series.ts'))
    const { writeDicomFiles } = await import(await load(folder, 'write-files', 'tests/dicom/write-files.ts'))
    const files = []
    for (let series = 1; series <= SERIES; series++) {
      const slices = makeSeries({ slices: SLICES }, { SeriesNumber: series, Rows: 64, Columns: 64 })
      // Numbers the slices of each series from 1, so that the instance number, one of the tags
      // above, differs within a series.
      const numbered = slices.map((slice, index) => ({ ...slice, InstanceNumber: index + 1 }))
      files.push(...(await writeDicomFiles(path.join(images, `S${series}`), numbered)))
    }

    // The address is not needed here. The file just has to lie beside scan.js under this name,
    // where the scan looks for the script of its workers.
    await load(folder, 'header-parse', 'workers/header-parse/worker.ts')
    const { scanFolder } = await import(await load(folder, 'scan', 'main/scan/scan-folder.ts'))
    const scan = () =>
      filesPerSecond(async () => {
        // Each run gets a controller of its own, which is aborted when the count is in and not
        // before.
        const controller = new AbortController()
        const { dicomFiles } = await scanFolder(images, { signal: controller.signal, onPartial: () => {} })
        controller.abort()
        // A scan that skipped files would look fast, so any count other than 10,000 fails the
        // benchmark.
        if (dicomFiles !== files.length) throw new Error(`The scan found ${dicomFiles} of ${files.length} files`)
      })
    // One buffer serves for all files, so the plain reads do not spend time on allocation.
    const bytes = Buffer.alloc(READ_BYTES)
    const read = () =>
      filesPerSecond(() => {
        for (const name of files) {
          const file = openSync(name)
          readSync(file, bytes, 0, READ_BYTES, 0)
          closeSync(file)
        }
      })
    const arguments_ = ['-d', images, '-r', ...TAGS.flatMap((tag) => ['-t', tag])]
    // By default execFile ends a program whose output grows past a limit. The listing of this many
    // files needs that limit lifted.
    const gdcm = () => filesPerSecond(() => promisify(execFile)('gdcmscanner', arguments_, { maxBuffer: Infinity }))

    // The entries are awaited in this order, so the first scan comes before the other two. Of
    // those, the faster one counts.
    return [
      ['plain reads', await read()],
      ['first scan', await scan()],
      ['next scan', Math.max(await scan(), await scan())],
      ['gdcmscanner', await gdcm().catch(() => 'not installed')],
    ]
  } finally {
    // Runs after a failure too, so the images and the built scripts do not stay behind in the
    // temporary folder.
    await rm(folder, { recursive: true })
  }
}

// True when Node was started with this script itself. An import of benchScan from elsewhere does
// not set off a run.
if (process.argv[1] === import.meta.filename) {
  for (const [name, figure] of await benchScan()) console.log(`${name.padEnd(12)} ${figure} files/s`)
  // Ends the process even if something still keeps its event loop alive.
  process.exit()
}
