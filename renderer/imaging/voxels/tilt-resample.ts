/** Moves the slices of a tilted series to an upright grid, on all cores of the machine. */
import type { TiltGrid } from '#shared/geometry/slices/tilt-plan.ts'
import type { Voxels } from '#shared/images/voxel-type.ts'
import { resampleSlice, type SliceToMove } from '../../../workers/tilt/resample-slice.ts'
import type { TiltResampleReply, TiltResampleRequest } from '../../../workers/tilt/tilt-worker.ts'
import { giveWay } from './give-way.ts'

type Job = {
  readonly plan: TiltGrid
  /** The slice for this index of the grid. Its pixels are not changed. */
  sliceAt(index: number): Omit<SliceToMove, 'grid' | 'shift'>
  /** Receives the voxels of all slices. */
  readonly into: Voxels
  readonly signal: AbortSignal
  /** The number of slices that are done. */
  onProgress(done: number): void
}

/** One core is left to the page. */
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

  /** Gives a worker one slice after another. When a worker fails, the page does its slice. */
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
        // The worker gets a copy, since the pixels are those of images on screen.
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
  // Where no worker can be started, the page does all slices.
  const running: Promise<void>[] = []
  while (running.length < workers && !signal.aborted) {
    running.push(runWorker())
    // Starting all workers at once would block the page.
    await new Promise((resolve) => setTimeout(resolve))
  }
  await Promise.all(running)
  for (let index = left.pop(); index !== undefined; index = left.pop()) {
    await giveWay(signal)
    take({ index, voxels: resampleSlice(requestFor(index)) })
  }
  signal.throwIfAborted()
}
