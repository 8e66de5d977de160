import { doJob, type JobInput, type JobName, type JobResult, type OnProgress } from './jobs.ts'
import type { JobReply, JobRequest } from './lesion-worker.ts'

type Options = {
  /** Aborting it ends the job at once, and its promise fails with the signal's reason. */
  readonly signal?: AbortSignal
  /** Buffers of the input that the thread may take over. The caller cannot use them afterwards. All other data is copied. */
  readonly handOver?: readonly ArrayBuffer[]
  readonly onProgress?: OnProgress
  /** What the log calls the job, if it is a part of some other work. */
  readonly called?: string
}

/** Jobs that the page repeats itself if their thread fails, by their names in the log. Without them a lesion could not be saved or corrected. */
const REPEATED: Partial<Record<JobName, string>> = { figures: 'extras', parts: 'labelParts', smooth: 'smooth', toStore: 'toStore' }

const NO_THREAD = new Error('No thread can be started')

/** Does a job in a thread of its own, or in the page if no thread can be started. */
export async function runJob<Name extends JobName>(
  name: Name, input: JobInput<Name>, options: Options = {},
): Promise<JobResult<Name>> {
  const { signal, onProgress = () => {}, called = REPEATED[name] ?? name } = options
  try {
    return await runInThread(name, input, options)
  } catch (error) {
    if (signal?.aborted || !(name in REPEATED || error === NO_THREAD)) throw error
    console.warn(`[volumeMeasure] mask math worker failed (${called}); using sync path`, error)
    return doJob(name, input, onProgress)
  }
}

async function runInThread<Name extends JobName>(
  name: Name, input: JobInput<Name>, { signal, handOver = [], onProgress = () => {} }: Options,
): Promise<JobResult<Name>> {
  signal?.throwIfAborted()
  const worker = await startWorker()
  try {
    signal?.throwIfAborted()
    if (!worker) throw NO_THREAD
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
