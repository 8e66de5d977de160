/** Inflates files in a thread of its own: a file of one megabyte may hold a thousand, and the window goes on meanwhile. */
import { inflateFile, isDeflated } from './inflate-file.ts'
import type { FileToInflate } from './inflate-worker.ts'

let worker: Promise<Worker | undefined> | undefined

function startWorker(): Promise<Worker | undefined> {
  return new Promise((resolve) => {
    const started = new Worker(new URL('./inflate-worker.ts', import.meta.url), { type: 'module' })
    started.onmessage = () => resolve(started)
    started.onerror = () => resolve(undefined)
  })
}

/** Answers the given file, unless its data set is deflated. */
export async function withoutDeflation(file: Uint8Array): Promise<Uint8Array> {
  if (!isDeflated(file)) return file
  worker ??= startWorker().catch(() => undefined)
  const thread = await worker
  if (!thread) return inflateFile(file)
  const { port1, port2 } = new MessageChannel()
  const copy = new Uint8Array(file)
  thread.postMessage({ file: copy, reply: port2 } satisfies FileToInflate, [copy.buffer, port2])
  return new Promise((resolve, reject) => {
    port1.onmessage = ({ data }: MessageEvent<Uint8Array | Error>) => {
      port1.close()
      if (data instanceof Uint8Array) resolve(data)
      else reject(data)
    }
  })
}
