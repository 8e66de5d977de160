/** Decodes frames beside the page's own thread. */
import type { DecodedFrame, FrameTask } from './decode-frame.ts'
import type { DecodeAnswer } from './decode-worker.ts'
import { UnreadableImageError } from './unreadable-image.ts'

/** More do not decode faster: the page's own thread is busy by then. */
const MOST_WORKERS = 4
/** Some damaged frames keep their decoder busy for ever. */
const DECODE_LIMIT_MS = 30_000

const workerLimit = () => Math.max(1, Math.min(MOST_WORKERS, navigator.hardwareConcurrency - 1))

type Job = { readonly task: FrameTask; readonly resolve: (frame: DecodedFrame) => void; readonly reject: (error: Error) => void }

const idle: Worker[] = []
const waiting: Job[] = []
let workerCount = 0

function startWorker(): Worker {
  workerCount++
  return new Worker(new URL('./decode-worker.ts', import.meta.url), { type: 'module' })
}

function runNext(): void {
  if (waiting.length === 0 || (idle.length === 0 && workerCount === workerLimit())) return
  const worker = idle.pop() ?? startWorker()
  const { task, resolve, reject } = waiting.shift()!
  const end = () => {
    worker.terminate()
    workerCount--
  }
  const giveUp = (message: string) => {
    end()
    clearTimeout(timer)
    reject(new UnreadableImageError('damaged', message))
    runNext()
  }
  const timer = setTimeout(giveUp, DECODE_LIMIT_MS, 'The image could not be decoded in time')
  worker.onerror = ({ message }) => giveUp(message)
  worker.onmessage = ({ data }: MessageEvent<DecodeAnswer>) => {
    clearTimeout(timer)
    // A decoder that has failed may fail from then on.
    if (!data.frame && task.compression) end()
    else idle.push(worker)
    runNext()
    if (data.frame) resolve(data.frame)
    else reject(new UnreadableImageError(data.reason, data.message))
  }
  worker.postMessage(task, [task.bytes.buffer])
}

/** The first image should not wait for its worker. */
export function warmUpDecoding(): void {
  if (workerCount === 0) idle.push(startWorker())
}

/** Takes the task's bytes away from the caller. */
export function decodeBeside(task: FrameTask): Promise<DecodedFrame> {
  return new Promise((resolve, reject) => {
    waiting.push({ task, resolve, reject })
    runNext()
  })
}
