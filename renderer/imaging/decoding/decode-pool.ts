/** Decodes frames in workers, beside the page's own thread. */
import type { DecodedFrame, FrameTask } from './decode-frame.ts'
import type { DecodeAnswer } from './decode-worker.ts'
import { nativeFrameBits } from './frame-layout.ts'
import { UnreadableImageError } from './unreadable-image.ts'

/** More do not decode faster: the page's own thread is busy by then. */
const MOST_WORKERS = 4
/** After this time a second decoder gets the same frame, since the first may have fallen silent. The first answer counts. */
const PATIENCE_MS = 5000
/** After this time without an answer the frame is given up: some damaged frames keep every decoder busy for ever. */
const LAST_CHANCE_MS = 20_000
/**
 * What the slowest decoders need on a busy machine. A large frame gets that much more time, since decoding it twice
 * would cost much memory.
 */
const MS_PER_MEGABYTE = 150
/** Loading the script of a worker never takes this long, even on a busy machine. */
const START_LIMIT_MS = 5000
const MOST_LOST_IN_A_ROW = 8

const workerLimit = () => Math.max(1, Math.min(MOST_WORKERS, navigator.hardwareConcurrency - 1))

type FrameBytes = Pick<FrameTask, 'bytes' | 'firstBit'>
type FrameKind = Omit<FrameTask, keyof FrameBytes>

type Job = {
  readonly kind: FrameKind
  readonly copyBytes: () => FrameBytes
  readonly resolve: (frame: DecodedFrame) => void
  readonly reject: (error: unknown) => void
  /** The decoders that work on this frame. */
  readonly workers: Worker[]
  timer?: ReturnType<typeof setTimeout>
}

const idle: Worker[] = []
const waiting: Job[] = []
/** Frames whose first decoder is silent. It may only be slow: nobody can tell until one of two decoders answers. */
const late = new Set<Job>()
let workerCount = 0
let startingCount = 0
let lostInARow = 0

/** Each late frame allows one more worker, so that a silent decoder takes no room from the other frames. */
const mostWorkers = () => workerLimit() + late.size

const timeFor = ({ kind }: Job, ms: number) => ms + (nativeFrameBits(kind.layout) / 8e6) * MS_PER_MEGABYTE

function end(worker: Worker): void {
  worker.terminate()
  workerCount--
}

function rest(worker: Worker): void {
  // The listeners hold on to the file of the last frame.
  worker.onmessage = worker.onerror = null
  if (workerCount > mostWorkers()) end(worker)
  else idle.push(worker)
}

/**
 * A worker gets frames once it reports that its script has arrived. A script can get lost on the way; then another
 * worker is started.
 */
function startWorker(): void {
  workerCount++
  startingCount++
  const worker = new Worker(new URL('./decode-worker.ts', import.meta.url), { type: 'module' })
  const giveUp = () => {
    clearTimeout(timer)
    end(worker)
    startingCount--
    if (++lostInARow === MOST_LOST_IN_A_ROW) {
      lostInARow = 0
      for (const job of waiting.splice(0)) {
        if (late.has(job)) giveLastChance(job)
        else job.reject(new Error('No decoder could be started'))
      }
    }
    runWaiting()
  }
  const timer = setTimeout(giveUp, START_LIMIT_MS)
  worker.onerror = giveUp
  worker.onmessage = () => {
    clearTimeout(timer)
    startingCount--
    lostInARow = 0
    rest(worker)
    runWaiting()
  }
}

function runWaiting(): void {
  while (waiting.length > 0 && idle.length > 0) run(idle.pop()!, waiting.shift()!)
  while (waiting.length > startingCount && workerCount < mostWorkers()) startWorker()
}

function run(worker: Worker, job: Job): void {
  const { kind, copyBytes, resolve, reject, workers } = job
  workers.push(worker)
  worker.onerror = ({ message }) => {
    close(job)
    reject(new UnreadableImageError('damaged', message))
  }
  worker.onmessage = ({ data }: MessageEvent<DecodeAnswer>) => {
    // A decoder that has failed once may fail from then on, so it is ended.
    close(job, data.frame || !kind.compression ? worker : undefined)
    if (data.frame) resolve(data.frame)
    else reject(new UnreadableImageError(data.reason, data.message))
  }
  try {
    const stored = copyBytes()
    worker.postMessage({ ...kind, ...stored } satisfies FrameTask, [stored.bytes.buffer])
  } catch (error) {
    close(job, worker)
    reject(error)
    return
  }
  if (late.has(job)) giveLastChance(job)
  // Only compressed frames keep a decoder busy for ever, and the bytes of others may be gone.
  else job.timer = setTimeout(kind.compression ? askAnother : giveLastChance, timeFor(job, PATIENCE_MS), job)
}

function askAnother(job: Job): void {
  late.add(job)
  waiting.unshift(job)
  runWaiting()
}

function giveLastChance(job: Job): void {
  job.timer = setTimeout(() => {
    close(job)
    job.reject(new UnreadableImageError('late', 'The image could not be decoded in time'))
  }, timeFor(job, LAST_CHANCE_MS))
}

/** Ends a job. Of the decoders that worked on it, only `fit` is used again. */
function close(job: Job, fit?: Worker): void {
  clearTimeout(job.timer)
  late.delete(job)
  if (waiting.includes(job)) waiting.splice(waiting.indexOf(job), 1)
  for (const worker of job.workers) if (worker !== fit) end(worker)
  if (fit) rest(fit)
  runWaiting()
}

/** Starts a worker early, so that the first image need not wait for it. */
export function warmUpDecoding(): void {
  if (workerCount === 0) startWorker()
}

/**
 * Decodes a frame in a worker. `copyBytes` is called when a decoder is free, and once more only if a second decoder is
 * needed.
 */
export function decodeBeside(kind: FrameKind, copyBytes: () => FrameBytes): Promise<DecodedFrame> {
  return new Promise((resolve, reject) => {
    waiting.push({ kind, copyBytes, resolve, reject, workers: [] })
    runWaiting()
  })
}
