/** Whole files from the host to a page, against messages of the same size on a socket of the same browser. */
import { makeSeries } from '../tests/dicom/make-series.ts'
import { writeDicomFiles, writeFiles } from '../tests/dicom/write-files.ts'
import { startProgram } from '../tests/start-program.ts'
import type { Figure } from './figure.ts'
import { startPlainBrowser } from '../tests/plain-browser.ts'
import { withFolder } from './with-folder.ts'

const FILES = 2000
const BYTES = 500_000
/**
 * Requests under way at any time. Both measurements use the same number, so neither gains from
 * more overlap.
 */
const AT_ONCE = 8

/**
 * Bytes in a millisecond divided by 1000 are megabytes in a second. The files hold 1,000,000,000
 * bytes together, so 2000 ms gives 500 MB/s.
 */
const megabytesPerSecond = (ms: number) => (FILES * BYTES) / 1000 / ms

async function readThroughBridge(folder: string, files: readonly string[]): Promise<number> {
  const program = await startProgram({ path: folder })
  try {
    // The slider shows that the folder is open, so the work of opening it stays out of the
    // measured time.
    await program.page.getByRole('slider', { name: 'Slice scroller' }).waitFor()
    return await program.page.evaluate(
      async ({ files, lanes }) => {
        const start = performance.now()
        const left = [...files]
        const lane = async () => {
          // The lanes empty one shared list, each asking for its next file when the last has
          // arrived. The loop ends when pop finds nothing left.
          for (let file = left.pop(); file; file = left.pop()) await vexa.readFile(file, { generation: 0, listed: {} })
        }
        await Promise.all(Array.from({ length: lanes }, lane))
        return performance.now() - start
      },
      { files, lanes: AT_ONCE },
    )
  } finally {
    await program.close()
  }
}

async function receiveOnSocket(): Promise<number> {
  const browser = await startPlainBrowser({ answer: new Uint8Array(BYTES) })
  try {
    return await browser.page.evaluate(
      async ({ messages, lanes }) => {
        const socket = new WebSocket('/socket')
        // Has each message arrive as bytes in memory, not as a Blob that would still have to be
        // read.
        socket.binaryType = 'arraybuffer'
        await new Promise((resolve) => (socket.onopen = resolve))
        const start = performance.now()
        let received = 0
        // Eight requests start the exchange. The handler is set in the same run of the script,
        // before any answer can be delivered.
        for (let lane = 0; lane < lanes; lane++) socket.send('next')
        await new Promise<void>((resolve) => {
          socket.onmessage = () => {
            // Each of the first 1992 answers asks for one more message, which with the eight at
            // the start makes 2000. The last eight ask for nothing, and the final one ends the
            // wait.
            if (++received === messages) resolve()
            else if (received <= messages - lanes) socket.send('next')
          }
        })
        return performance.now() - start
      },
      { messages: FILES, lanes: AT_ONCE },
    )
  } finally {
    await browser.close()
  }
}

export function benchBridge(): Promise<Figure[]> {
  return withFolder(async (folder) => {
    const content = Object.fromEntries(Array.from({ length: FILES }, (_, index) => [`${index}.raw`, new Uint8Array(BYTES)]))
    const files = await writeFiles(folder, content)
    // The program needs images to open the folder. Two small ones leave it nothing else to do during the measurement.
    await writeDicomFiles(folder, makeSeries({ slices: 2 }))
    // The two measurements run one after the other, so they do not compete for the machine.
    const value = megabytesPerSecond(await readThroughBridge(folder, files))
    const plain = megabytesPerSecond(await receiveOnSocket())
    return [{ name: 'files to the page', unit: 'MB/s', value, baseline: { name: 'plain socket', value: plain } }]
  })
}
