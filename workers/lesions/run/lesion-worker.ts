/** A thread for one job. It says when it is there; only then does the page part with what it hands over. */
import { doJob, type JobInput, type JobName } from './jobs.ts'

export type JobRequest = { readonly name: JobName; readonly input: JobInput<JobName> }
export type JobReply =
  | { readonly type: 'ready' }
  | { readonly type: 'progress'; readonly share: number }
  | { readonly type: 'done'; readonly result: unknown }
  | { readonly type: 'failed'; readonly error: unknown }

const reply = (message: JobReply, transfer: ArrayBuffer[] = []) => postMessage(message, { transfer })

/** Handed over, for the thread ends with its job. */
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
