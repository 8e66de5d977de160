/** Keeps a cell's stack in line with its series and loads its images behind the one on screen. */
import type { InstanceRecord } from '#shared/instance-record.ts'
import {
  createStackPrefetch, imageIdsOfInstance, imagesThatFit, isImageLoaded, noteIssue, replaceStackImages,
  stackView, type ImageId, type StackPrefetch,
} from '../../imaging/index.ts'
import { readFrame, type FrameOutcome } from './read-frame.ts'
import { MAX_VIEWPORT_SLOTS } from '../state/slot-runtime.ts'
import { stackFramesOf, type StackFrame } from './stack-frames.ts'
import type { StackLoadProgress } from '../state/stack-viewport-props.ts'

type SeriesStack = {
  frames(): readonly StackFrame[]
  imageIds(): readonly ImageId[]
  /** Frames that cannot be shown. They keep their place, and scrolling passes over them. */
  brokenCount(): number
  loadedInstances(): number
  instanceCount(): number
  /** Forgets which frames were broken. */
  startOver(): void
  /** Answers whether the series had changed. The image on screen stays. */
  update(): boolean
  noteBroken(frame: StackFrame, outcome: FrameOutcome): void
  /** Loads the rest until the signal aborts; called again, takes up what has been added or moved to since. */
  fill(signal: AbortSignal): void
}

const LOADS_AT_ONCE = 6
const PROGRESS_INTERVAL_MS = 100

export function createSeriesStack(cell: {
  readonly viewportId: string
  readonly seriesUID: string
  instances(): readonly InstanceRecord[]
  isOnDisc(): boolean
  /** The stack has changed, or some of its frames proved broken. */
  onChange(): void
  /** Null each time that nothing is left to load. */
  onProgress(progress: StackLoadProgress): void
}): SeriesStack {
  let frames: readonly StackFrame[] = []
  const broken = new Set<ImageId>()
  let filling: { readonly signal: AbortSignal; readonly prefetch: StackPrefetch } | undefined
  let reportedAt = 0

  const imageIds = () => frames.map(({ imageId }) => imageId)
  const instanceCount = () => new Set(frames.map(({ instance }) => instance)).size
  const isSettled = (imageId: ImageId) => isImageLoaded(imageId) || broken.has(imageId)

  function loadedInstances(): number {
    const unfinished = new Set<InstanceRecord>()
    for (const { imageId, instance } of frames) if (!isSettled(imageId)) unfinished.add(instance)
    return instanceCount() - unfinished.size
  }

  function update(): boolean {
    const before = frames
    frames = stackFramesOf(cell.instances())
    const isSame = frames.length === before.length && frames.every(({ imageId }, index) => imageId === before[index]?.imageId)
    if (isSame) return false
    replaceStackImages(cell.viewportId, imageIds())
    cell.onChange()
    return true
  }

  function noteBroken({ instance, imageId }: StackFrame, outcome: FrameOutcome): void {
    if (outcome.ok) return
    if (outcome.broken === 'frame') noteIssue('slice_decode_failed', { seriesUID: cell.seriesUID })
    for (const lost of outcome.broken === 'file' ? imageIdsOfInstance(instance) : [imageId]) broken.add(lost)
    cell.onChange()
  }

  function startFilling(signal: AbortSignal): StackPrefetch {
    return createStackPrefetch<ImageId>({
      plan() {
        const items = imageIds()
        const focus = stackView(cell.viewportId)?.slice().aimed ?? 0
        // The cells of the grid share the memory for decoded images.
        const room = imagesThatFit(items[focus] ?? '') / MAX_VIEWPORT_SLOTS
        return {
          items,
          focus,
          reach: Math.floor(room / 2),
          concurrency: LOADS_AT_ONCE,
        }
      },
      isLoaded: isSettled,
      async load(wanted) {
        const frame = frames.find(({ imageId }) => imageId === wanted)
        if (!frame) return
        // A disc is read in the host's order. Asking for a file means that the user waits for it.
        if (cell.isOnDisc()) await vexa.whenReadFromCd(frame.instance.filePath)
        const outcome = await readFrame(frame, signal).catch((error: unknown) => {
          if (!signal.aborted) throw error
        })
        if (!outcome) return
        noteBroken(frame, outcome)
        if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS) return
        reportedAt = performance.now()
        cell.onProgress({ loaded: loadedInstances(), total: instanceCount() })
      },
      onIdle: () => cell.onProgress(null),
    })
  }

  return {
    frames: () => frames,
    imageIds,
    brokenCount: () => broken.size,
    loadedInstances,
    instanceCount,
    startOver() {
      broken.clear()
      frames = stackFramesOf(cell.instances())
    },
    update,
    noteBroken,
    fill(signal) {
      if (filling?.signal !== signal) {
        filling?.prefetch.stop()
        const prefetch = startFilling(signal)
        filling = { signal, prefetch }
        signal.addEventListener('abort', prefetch.stop, { once: true })
      }
      filling.prefetch.run()
    },
  }
}
