/**
 * The order in which an open disc is read: one file at a time, what a page waits for before what is read ahead, and the
 * newest question first, since that is where the user is now.
 */
import { OPTICAL_READ_ABORTED } from '#shared/errors/read-aborted.ts'

type DiscReader = {
  /** For a page that waits. */
  read(file: string): Promise<Uint8Array>
  /** For when nobody waits. */
  readAhead(file: string): Promise<Uint8Array>
  /** Everybody who still waits gets `OPTICAL_READ_ABORTED`. */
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
  /** The newest question last. */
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
