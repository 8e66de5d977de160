/** Decodes frames beside the page's own thread. */
import type { DecodedFrame, FrameTask } from './decode-frame.ts'
import type { DecodeAnswer } from './decode-worker.ts'
import { UnreadableImageError } from './unreadable-image.ts'

/** More do not decode faster: the page's own thread is busy by then. */
const MOST_WORKERS = 4
/** Some damaged frames keep their decoder busy for ever. */
const DECODE_LIMIT_MS = 30_000
/** Far longer than a script takes, also on a busy machine. */
const START_LIMIT_MS = 5000
const MOST_LOST_IN_A_ROW = 8

const workerLimit = () => Math.max(1, Math.min(MOST_WORKERS, navigator.hardwareConcurrency - 1))

type Job = { readonly task: FrameTask; readonly resolve: (frame: DecodedFrame) => void; readonly reject: (error: Error) => void }

const idle: Worker[] = []
const waiting: Job[] = []
let workerCount = 0
let startingCount = 0
let lostInARow = 0

/** It takes work once it says that its script is there. A script can get lost on the way: then another one is sent for. */
function startWorker(): void {
  workerCount++
  startingCount++
  const worker = new Worker(new URL('./decode-worker.ts', import.meta.url), { type: 'module' })
  const giveUp = () => {
    clearTimeout(timer)
    worker.terminate()
    workerCount--
    startingCount--
    if (++lostInARow === MOST_LOST_IN_A_ROW) {
      for (const { reject } of waiting.splice(0)) reject(new Error('No decoder could be started'))
      lostInARow = 0
    }
    runWaiting()
  }
  const timer = setTimeout(giveUp, START_LIMIT_MS)
  worker.onerror = giveUp
  worker.onmessage = () => {
    clearTimeout(timer)
    startingCount--
    lostInARow = 0
    idle.push(worker)
    runWaiting()
  }
}

function runWaiting(): void {
  while (waiting.length > 0 && idle.length > 0) run(idle.pop()!, waiting.shift()!)
  while (waiting.length > startingCount && workerCount < workerLimit()) startWorker()
}

function run(worker: Worker, { task, resolve, reject }: Job): void {
  const end = () => {
    worker.terminate()
    workerCount--
  }
  const giveUp = (message: string) => {
    end()
    clearTimeout(timer)
    reject(new UnreadableImageError('damaged', message))
    runWaiting()
  }
  const timer = setTimeout(giveUp, DECODE_LIMIT_MS, 'The image could not be decoded in time')
  worker.onerror = ({ message }) => giveUp(message)
  worker.onmessage = ({ data }: MessageEvent<DecodeAnswer>) => {
    clearTimeout(timer)
    // A decoder that has failed may fail from then on.
    if (!data.frame && task.compression) end()
    else idle.push(worker)
    runWaiting()
    if (data.frame) resolve(data.frame)
    else reject(new UnreadableImageError(data.reason, data.message))
  }
  worker.postMessage(task, [task.bytes.buffer])
}

/** The first image should not wait for its worker. */
export function warmUpDecoding(): void {
  if (workerCount === 0) startWorker()
}

/** Takes the task's bytes away from the caller. */
export function decodeBeside(task: FrameTask): Promise<DecodedFrame> {
  return new Promise((resolve, reject) => {
    waiting.push({ task, resolve, reject })
    runWaiting()
  })
}
