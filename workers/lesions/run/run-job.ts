import { doJob, type JobInput, type JobName, type JobResult, type OnProgress } from './jobs.ts'
import type { JobReply, JobRequest } from './lesion-worker.ts'

type Options = {
  /** Aborting it ends the job at once, and its promise fails with the signal's reason. */
  readonly signal?: AbortSignal
  /** Buffers of the input that the thread may take over. The caller cannot use them afterwards. All other data is copied. */
  readonly handOver?: readonly ArrayBuffer[]
  readonly onProgress?: OnProgress
}

/** Does a job in a thread of its own, or in the page if no thread can be started. */
export async function runJob<Name extends JobName>(
  name: Name, input: JobInput<Name>, { signal, handOver = [], onProgress = () => {} }: Options = {},
): Promise<JobResult<Name>> {
  signal?.throwIfAborted()
  const worker = await startWorker()
  try {
    signal?.throwIfAborted()
    if (!worker) return doJob(name, input, onProgress)
    return await new Promise<JobResult<Name>>((resolve, reject) => {
      signal?.addEventListener('abort', () => reject(signal.reason), { once: true })
      worker.onerror = ({ message }) => reject(new Error(message || 'The thread for lesions has ended'))
      worker.onmessage = ({ data }: MessageEvent<JobReply>) => {
        if (data.type === 'progress') onProgress(data.share)
        if (data.type === 'failed') reject(data.error)
        if (data.type === 'done') resolve(data.result as JobResult<Name>)
      }
      worker.postMessage({ name, input } satisfies JobRequest, [...handOver])
    })
  } finally {
    worker?.terminate()
  }
}

function startWorker(): Promise<Worker | undefined> {
  return new Promise((resolve) => {
    try {
      const worker = new Worker(new URL('./lesion-worker.ts', import.meta.url), { type: 'module' })
      worker.onmessage = () => resolve(worker)
      worker.onerror = () => {
        worker.terminate()
        resolve(undefined)
      }
    } catch {
      resolve(undefined)
    }
  })
}
