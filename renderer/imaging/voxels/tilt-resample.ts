/** The slices of a tilted series, moved to an upright grid on all cores of the machine. */
import type { TiltGrid } from '#shared/geometry/slices/tilt-plan.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import { resampleSlice, type SliceToMove } from '../../../workers/tilt/resample-slice.ts'
import type { TiltResampleReply, TiltResampleRequest } from '../../../workers/tilt/tilt-worker.ts'
import { giveWay } from './give-way.ts'

type Job = {
  readonly plan: TiltGrid
  /** The slice that stands at this place of the grid; its pixels are left as they are. */
  sliceAt(index: number): Omit<SliceToMove, 'grid' | 'shift'>
  /** Receives the voxels of each slice at its place. */
  readonly into: Voxels
  readonly signal: AbortSignal
  /** 1-based. */
  onProgress(done: number): void
}

/** One core stays with the page. */
const workerCount = () => Math.max(1, navigator.hardwareConcurrency - 1)

export async function runTiltResample({ plan, sliceAt, into, signal, onProgress }: Job): Promise<void> {
  const { outRows, outCols, originRow, originCol } = plan
  const grid = { outRows, outCols, originRow, originCol }
  const left = [...plan.order.keys()].toReversed()
  let done = 0
  const requestFor = (index: number): TiltResampleRequest => ({ ...sliceAt(index), grid, shift: plan.shifts[index]!, index })
  const take = ({ index, voxels }: TiltResampleReply) => {
    into.set(voxels, index * outRows * outCols)
    onProgress(++done)
  }

  /** Gives the worker one slice after another. One that fails leaves its slice to the page. */
  const runWorker = () =>
    new Promise<void>((resolve) => {
      const worker = new Worker(new URL('../../../workers/tilt/tilt-worker.ts', import.meta.url), { type: 'module' })
      let current: number | undefined
      const end = () => {
        signal.removeEventListener('abort', end)
        worker.terminate()
        if (current !== undefined) left.push(current)
        resolve()
      }
      const next = () => {
        current = left.pop()
        if (current === undefined) return end()
        const request = requestFor(current)
        // A copy, since the pixels are those of images on screen.
        const pixels = (request.pixels as Voxels).slice()
        worker.postMessage({ ...request, pixels }, [pixels.buffer])
      }
      worker.onmessage = ({ data }: MessageEvent<TiltResampleReply>) => {
        take(data)
        next()
      }
      worker.onerror = end
      signal.addEventListener('abort', end)
      next()
    })

  signal.throwIfAborted()
  const workers = typeof Worker === 'undefined' ? 0 : Math.min(workerCount(), left.length)
  // A machine that starts no worker leaves everything to the page.
  const running: Promise<void>[] = []
  while (running.length < workers && !signal.aborted) {
    running.push(runWorker())
    // To start them all at once would hold the page.
    await new Promise((resolve) => setTimeout(resolve))
  }
  await Promise.all(running)
  for (let index = left.pop(); index !== undefined; index = left.pop()) {
    await giveWay(signal)
    take({ index, voxels: resampleSlice(requestFor(index)) })
  }
  signal.throwIfAborted()
}
