/**
 * The order in which an open disc is read: one file at a time, and files for which a page waits before those that are read
 * ahead. Of several that pages wait for, the one asked for last comes first, because the user is viewing it now.
 */
import { OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'

type DiscReader = {
  /** Reads a file for which a page waits. */
  read(file: string): Promise<Uint8Array>
  /** Reads a file that no page waits for yet, once there is none that a page does wait for. */
  readAhead(file: string): Promise<Uint8Array>
  /** All reads that have not ended fail with `OPTICAL_READ_ABORTED`. */
  close(): void
}

type Job = {
  readonly file: string
  readonly bytes: Promise<Uint8Array>
  readonly resolve: (bytes: Uint8Array) => void
  readonly reject: (error: unknown) => void
  isAwaited: boolean
}

function createJob(file: string): Job {
  let settle!: Pick<Job, 'resolve' | 'reject'>
  const bytes = new Promise<Uint8Array>((resolve, reject) => (settle = { resolve, reject }))
  return { file, bytes, ...settle, isAwaited: false }
}

export function createDiscReader(readFile: (file: string) => Promise<Uint8Array>): DiscReader {
  /** The file asked for last stands last. */
  const waiting = new Map<string, Job>()
  let running: Job | undefined
  let isClosed = false

  function ask(file: string, isAwaited: boolean): Promise<Uint8Array> {
    if (isClosed) return Promise.reject(new Error(OPTICAL_READ_ABORTED))
    if (running?.file === file) return running.bytes
    const job = waiting.get(file) ?? createJob(file)
    job.isAwaited ||= isAwaited
    if (isAwaited) waiting.delete(file)
    waiting.set(file, job)
    if (!running) void run()
    return job.bytes
  }

  async function run(): Promise<void> {
    for (;;) {
      const jobs = [...waiting.values()]
      running = jobs.findLast(({ isAwaited }) => isAwaited) ?? jobs[0]
      if (!running) return
      waiting.delete(running.file)
      await readFile(running.file).then(running.resolve, running.reject)
    }
  }

  return {
    read: (file) => ask(file, true),
    readAhead: (file) => ask(file, false),
    close() {
      isClosed = true
      for (const job of [...waiting.values(), running]) job?.reject(new Error(OPTICAL_READ_ABORTED))
      waiting.clear()
    },
  }
}
