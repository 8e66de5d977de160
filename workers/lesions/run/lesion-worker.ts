/**
 * A thread that does one job. It first reports that it is ready, for the page hands over the memory of its input only
 * to a thread that has really started.
 */
import { doJob, type JobInput, type JobName } from './jobs.ts'

export type JobRequest = { readonly name: JobName; readonly input: JobInput<JobName> }
export type JobReply =
  | { readonly type: 'ready' }
  | { readonly type: 'progress'; readonly share: number }
  | { readonly type: 'done'; readonly result: unknown }
  | { readonly type: 'failed'; readonly error: unknown }

const reply = (message: JobReply, transfer: ArrayBuffer[] = []) => postMessage(message, { transfer })

/** All buffers of the result are handed over instead of copied, for the thread ends with its job. */
function buffersIn(value: unknown): ArrayBuffer[] {
  if (ArrayBuffer.isView(value)) return [value.buffer as ArrayBuffer]
  return typeof value === 'object' && value ? Object.values(value).flatMap(buffersIn) : []
}

globalThis.onmessage = ({ data: { name, input } }: MessageEvent<JobRequest>) => {
  try {
    const result = doJob(name, input, (share) => reply({ type: 'progress', share }))
    reply({ type: 'done', result }, [...new Set(buffersIn(result))])
  } catch (error) {
    reply({ type: 'failed', error })
  }
}
reply({ type: 'ready' })
