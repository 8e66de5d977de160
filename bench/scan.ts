/** How fast a folder is scanned, compared with plain reads of the same files and, where that is installed, with gdcmscanner. */
import { execFile } from 'node:child_process'
import { closeSync, openSync, readSync } from 'node:fs'
import path from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { rolldown } from 'rolldown'
import { makeSeries } from '../tests/dicom/make-series.ts'
import { writeDicomFiles } from '../tests/dicom/write-files.ts'
import type { Figure, ImportBuilt } from './figure.ts'
import { withFolder } from './with-folder.ts'

/**
 * With the slices below this makes 10,000 files, the number behind each speed in files a second.
 */
const SERIES = 50
const SLICES = 200
const READ_BYTES = 16 * 1024
/** The tags for gdcmscanner: of those that a scan of the program reads, the ones that any study list needs. */
const TAGS = ['0010,0010', '0010,0020', '0020,000d', '0020,000e', '0008,0018', '0008,0060', '0020,0013', '0020,0032', '0020,0037', '0028,0030']

const root = path.resolve(import.meta.dirname, '..')

/** Builds a script as the program does, so that the scan finds the script of its workers in the same folder. */
async function build(folder: string, name: string, source: string): Promise<string> {
  const file = path.join(folder, `${name}.js`)
  const bundle = await rolldown({ cwd: root, input: source, platform: 'node', logLevel: 'silent' })
  await bundle.write({ file, format: 'esm' })
  await bundle.close()
  // An address, not a path, because import takes a file URL on every system, while an absolute
  // Windows path would be read as a URL with an unknown scheme.
  return pathToFileURL(file).href
}

/**
 * Takes synchronous work as well as promises, since await passes a plain value through. The plain
 * reads below rely on that.
 */
async function filesPerSecond(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return (SERIES * SLICES * 1000) / (performance.now() - start)
}

/**
 * Writes the images, builds the scanner, then times plain reads, three scans and gdcmscanner one
 * after the other on the same files. The import is passed in because the scanner has to be loaded
 * by Node itself after it was built.
 */
export function benchScan(importBuilt: ImportBuilt): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const images = path.join(folder, 'images')
    const files: string[] = []
    for (let series = 1; series <= SERIES; series++) {
      const slices = makeSeries({ slices: SLICES }, { SeriesNumber: series, Rows: 64, Columns: 64 })
      const numbered = slices.map((slice, index) => ({ ...slice, InstanceNumber: index + 1 }))
      // Collects the paths of all series. The list drives the plain reads and gives the number of
      // files that a scan must find.
      files.push(...(await writeDicomFiles(path.join(images, `S${series}`), numbered)))
    }

    // Has to be in the folder before the first scan runs. Its address is dropped, as nothing here
    // imports it.
    await build(folder, 'header-parse', 'workers/header-parse/header-worker.ts')
    const scanModule = await build(folder, 'scan', 'main/scan/scan-folder.ts')
    // The import of a built file has no type of its own, so it borrows that of the source it was
    // built from.
    const { scanFolder } = (await importBuilt(scanModule)) as typeof import('../main/scan/scan-folder.ts')
    const scan = () =>
      filesPerSecond(async () => {
        const controller = new AbortController()
        const { dicomFiles } = await scanFolder(images, { signal: controller.signal, onPartial: () => {} })
        controller.abort()
        // Throws instead of giving a speed, because the calculation assumes that all files were
        // scanned and would flatter a scan that missed some.
        if (dicomFiles !== files.length) throw new Error(`The scan found ${dicomFiles} of ${files.length} files`)
      })
    const bytes = Buffer.alloc(READ_BYTES)
    // Reads at most the first 16 KB of each file, one file at a time and without parsing. A
    // shorter file simply fills less of the buffer.
    const reads = await filesPerSecond(() => {
      for (const name of files) {
        const file = openSync(name, 'r')
        readSync(file, bytes, 0, READ_BYTES, 0)
        closeSync(file)
      }
    })
    // Must come before the other scans. The files have been written and read by then, so this is
    // the first scan of them but not their first use.
    const first = await scan()
    // The arguments are evaluated in turn, so the two scans do not overlap. The faster one counts,
    // which lessens the effect of other work on the machine.
    const next = Math.max(await scan(), await scan())
    // Puts -t before each tag: the list begins -d, the folder, -r, -t, 0010,0010, -t, 0010,0020.
    const scannerArguments = ['-d', images, '-r', ...TAGS.flatMap((tag) => ['-t', tag])]
    // A missing program rejects the promise, which becomes undefined here and leaves the other
    // figures standing.
    const gdcm = await filesPerSecond(() => promisify(execFile)('gdcmscanner', scannerArguments, { maxBuffer: Infinity })).catch(() => undefined)

    const figure = (name: string, value: number, baseline: string, than: number) => ({ name, value, unit: 'files/s', baseline: { name: baseline, value: than } })
    // Without a result from gdcmscanner the spread adds nothing, and two figures are answered
    // instead of three. The next scan appears twice otherwise, once against each baseline.
    return [
      figure('first scan', first, 'plain reads', reads),
      figure('next scan', next, 'plain reads', reads),
      ...(gdcm ? [figure('next scan', next, 'gdcmscanner', gdcm)] : []),
    ]
  })
}
