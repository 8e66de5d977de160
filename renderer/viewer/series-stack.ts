/** Keeps a cell's stack in line with its series and loads its images behind the one on screen. */
import type { InstanceRecord } from '#shared/instance-record.ts'
import {
  createStackPrefetch, getStackViewport, imageIdsOfInstance, imagesThatFit, isImageLoaded, noteIssue, replaceStackImages,
  type ImageId, type StackPrefetch,
} from '../imaging/index.ts'
import { readFrame, type FrameOutcome } from './read-frame.ts'
import { MAX_VIEWPORT_SLOTS } from './slot-runtime.ts'
import { stackFramesOf, type StackFrame, type StackFrames } from './stack-frames.ts'
import type { StackLoadProgress } from './stack-viewport-props.ts'

export type SeriesStack = {
  frames(): readonly StackFrame[]
  imageIds(): readonly ImageId[]
  /** All frames of the series, the broken ones included. */
  total(): number
  brokenCount(): number
  loadedInstances(): number
  instanceCount(): number
  /** Forgets which frames were broken. */
  startOver(): void
  /** Answers whether the series had changed. The image on screen stays. */
  update(): boolean
  /** Takes what cannot be shown off the stack. */
  passOver(frame: StackFrame, outcome: FrameOutcome): void
  /** Loads the rest until the signal aborts; called again, takes up what has been added or moved to since. */
  fill(signal: AbortSignal): void
}

const LOADS_AT_ONCE = 6
/** Slices read ahead on either side from a disc, whose drive serves one file at a time. */
const DISC_REACH = 20
const PROGRESS_INTERVAL_MS = 100

export function createSeriesStack(cell: {
  readonly viewportId: string
  readonly seriesUID: string
  instances(): readonly InstanceRecord[]
  isOnDisc(): boolean
  /** The stack on the viewport has changed. */
  onChange(): void
  /** Null each time that nothing is left to load. */
  onProgress(progress: StackLoadProgress): void
}): SeriesStack {
  let stack: StackFrames = { frames: [], total: 0, instanceCount: 0 }
  let broken: ReadonlySet<ImageId> = new Set()
  let filling: { readonly signal: AbortSignal; readonly prefetch: StackPrefetch } | undefined
  let reportedAt = 0

  const imageIds = () => stack.frames.map(({ imageId }) => imageId)

  function loadedInstances(): number {
    const unfinished = new Set<InstanceRecord>()
    for (const { imageId, instance } of stack.frames) if (!isImageLoaded(imageId)) unfinished.add(instance)
    return stack.instanceCount - unfinished.size
  }

  function update(): boolean {
    const before = stack
    stack = stackFramesOf(cell.instances(), broken)
    const isSameStack =
      stack.frames.length === before.frames.length &&
      stack.frames.every(({ imageId }, index) => imageId === before.frames[index]?.imageId)
    if (isSameStack && stack.total === before.total) return false
    const viewport = getStackViewport(cell.viewportId)
    if (!isSameStack && viewport && viewport.getImageIds().length > 0) replaceStackImages(viewport, imageIds())
    cell.onChange()
    return true
  }

  function passOver({ instance, imageId }: StackFrame, outcome: FrameOutcome): void {
    if (outcome.ok) return
    if (outcome.broken === 'frame') noteIssue('slice_decode_failed', { seriesUID: cell.seriesUID })
    broken = new Set([...broken, ...(outcome.broken === 'file' ? imageIdsOfInstance(instance) : [imageId])])
    update()
  }

  function startFilling(signal: AbortSignal): StackPrefetch {
    return createStackPrefetch<ImageId>({
      plan() {
        const items = imageIds()
        const focus = getStackViewport(cell.viewportId)?.getTargetImageIdIndex() ?? 0
        // The cells of the grid share the memory for decoded images.
        const room = imagesThatFit(items[focus] ?? '') / MAX_VIEWPORT_SLOTS
        return {
          items,
          focus,
          reach: cell.isOnDisc() ? DISC_REACH : Math.floor(room / 2),
          concurrency: cell.isOnDisc() ? 1 : LOADS_AT_ONCE,
        }
      },
      isLoaded: isImageLoaded,
      async load(wanted) {
        const frame = stack.frames.find(({ imageId }) => imageId === wanted)
        if (!frame) return
        const outcome = await readFrame(frame, signal).catch((error: unknown) => {
          if (!signal.aborted) throw error
        })
        if (!outcome) return
        passOver(frame, outcome)
        if (performance.now() - reportedAt < PROGRESS_INTERVAL_MS) return
        reportedAt = performance.now()
        cell.onProgress({ loaded: loadedInstances(), total: stack.instanceCount })
      },
      onIdle: () => cell.onProgress(null),
    })
  }

  return {
    frames: () => stack.frames,
    imageIds,
    total: () => stack.total,
    brokenCount: () => broken.size,
    loadedInstances,
    instanceCount: () => stack.instanceCount,
    startOver() {
      broken = new Set()
      stack = stackFramesOf(cell.instances(), broken)
    },
    update,
    passOver,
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
