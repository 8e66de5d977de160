/** Loads the other images of a series in advance while the user looks at one. */
import type { SeriesLoadProgress } from '#shared/studies/series-queries.ts'
import {
  createStackPrefetch, imagesThatFit, isImageLoaded, stackView, type ImageId, type StackPrefetch,
} from '../../imaging/index.ts'
import { MAX_VIEWPORT_SLOTS } from '../state/grid-layout.ts'
import type { FrameOutcome } from './read-frame.ts'
import type { SeriesLoad } from './series-load.ts'
import { idsOf, type StackFrame } from './stack-frames.ts'

const LOADS_AT_ONCE = 6
const PROGRESS_INTERVAL_MS = 100

/** Counts the files that are loaded. Those that cannot be shown count too. */
export function loadedFiles({ frames, broken }: SeriesLoad): SeriesLoadProgress {
  let total = 0
  let unfinished = 0
  let file: string | undefined
  let isFinished = true
  // The frames of a file follow each other, so a new one begins where the path changes.
  for (const { imageId, instance: { filePath } } of frames) {
    if (filePath !== file) {
      file = filePath
      isFinished = true
      total++
    }
    if (!isFinished || isImageLoaded(imageId) || broken.has(imageId)) continue
    isFinished = false
    unfinished++
  }
  return { loaded: total - unfinished, total }
}

type Filling = {
  readonly viewportId: string
  load(): SeriesLoad
  /** Answers undefined once the image is not wanted any more. */
  read(frame: StackFrame): Promise<FrameOutcome | undefined>
  /** The progress is null as soon as nothing is left to load. */
  onProgress(progress: SeriesLoadProgress | null): void
}

export function fillStack({ viewportId, load, read, onProgress }: Filling): StackPrefetch {
  let reportedAt = 0
  return createStackPrefetch<ImageId>({
    plan() {
      const items = idsOf(load().frames)
      const focus = (stackView(viewportId)?.slice().aimed ?? 1) - 1
      // All cells share the memory for decoded images, so each may only use its part.
      const room = imagesThatFit(items[focus] ?? '') / MAX_VIEWPORT_SLOTS
      return { items, focus, reach: Math.floor(room / 2), concurrency: LOADS_AT_ONCE }
    },
    isLoaded: (imageId) => isImageLoaded(imageId) || load().broken.has(imageId),
    async load(wanted) {
      const frame = load().frames.find(({ imageId }) => imageId === wanted)
      if (!frame || !(await read(frame)) || performance.now() - reportedAt < PROGRESS_INTERVAL_MS) return
      reportedAt = performance.now()
      onProgress(loadedFiles(load()))
    },
    onIdle() {
      onProgress({ ...loadedFiles(load()), failed: load().broken.size })
      onProgress(null)
    },
  })
}
