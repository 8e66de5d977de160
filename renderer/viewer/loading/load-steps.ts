/** Carries out the steps of loading a series: reads files, sets up the viewport and shows images. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { redactLogText } from '#shared/errors/log-text.ts'
import type { SeriesLoadProgress } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import {
  enableStackViewport, ensureImagingInitialized, getSeriesIssueCounts, giveWay, noteIssue, replaceStackImages, setStackImages,
  stackView, UnreadableImageError, type ImageId, type StackPrefetch,
} from '../../imaging/index.ts'
import { debugLog } from '../../ui/index.ts'
import { waitForNonZeroSize } from './element-size.ts'
import { fillStack, loadedFiles } from './fill-stack.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { loadErrorKey, messageOf } from './load-error.ts'
import { readFrame, type FrameOutcome } from './read-frame.ts'
import { countLost, type LoadEvent, type LoadStep, type SeriesLoad } from './series-load.ts'
import { idsOf, type StackFrame } from './stack-frames.ts'

/** Decoders say what is wrong in words of their own, from which the statistics could not tell these two. */
const DECODE_ERRORS: Readonly<Record<string, 'corrupt' | 'unsupported_syntax' | undefined>> = { damaged: 'corrupt', unsupported: 'unsupported_syntax' }

export type LoadingCell = {
  readonly viewportId: string
  readonly seriesUID: string
  readonly isOnDisc: boolean
  instances(): readonly InstanceRecord[]
  /** Whether the scan may still find images of the series. */
  isGrowing(): boolean
  /** Called when the first image has been read. The viewport is made only after the promise has settled. */
  onRead(imageId: ImageId): Promise<void>
  /** Called when the viewport has the first image and is about to draw it. */
  onOpened(): void
  /** Called when the number of the slice on screen may have changed. */
  onPosition(): void
  /** The progress is counted in files, and null once loading has ended. */
  onProgress(progress: SeriesLoadProgress | null): void
  /** Called when nothing is left to load. */
  onFilled(): void
  /** Called when no image of the series can be shown. */
  onGivenUp(): void
}

type LoadSteps = {
  carryOut(step: LoadStep, element: HTMLDivElement, number: number): Promise<void> | void
  fill(): void
  stopFilling(): void
}

export function createLoadSteps(cell: LoadingCell, load: () => SeriesLoad, tell: (event: LoadEvent) => Promise<void>): LoadSteps {
  const { viewportId, seriesUID, isOnDisc } = cell
  let filling: StackPrefetch | undefined
  /** When the load began, and when the cell was ready to read its first image. */
  const began = { load: 0, reading: 0 }

  /** Answers undefined if another load of the cell has begun meanwhile. */
  async function read(frame: StackFrame, number: number, isPatient = true): Promise<FrameOutcome | undefined> {
    const isWanted = () => load().number === number
    const isFirst = load().phase === 'loading'
    const onDecode = () => isFirst && setFirstImageStage(viewportId, 'decode')
    const outcome = await readFrame(frame, { isWanted, isPatient, onDecode })
    if (!outcome || !isWanted()) return undefined
    if (!outcome.ok && (outcome.lost === 'frame' || typeof outcome.lost === 'number')) noteIssue('slice_decode_failed', { seriesUID })
    void tell({ type: 'read', number, frame, outcome })
    return outcome
  }

  async function open(first: StackFrame, element: HTMLDivElement, number: number): Promise<void> {
    setFirstImageStage(viewportId, 'render')
    const since = (time: number) => Math.round(performance.now() - time)
    debugLog('cd-load', 'firstImage ready', { seriesUID, instances: cell.instances().length, readMs: since(began.reading), loadMs: since(began.load) })
    await cell.onRead(first.imageId)
    await ensureImagingInitialized()
    if (load().number !== number) return
    enableStackViewport(element, viewportId)
    // Without a graphics card, making the viewport takes long, and so does all that follows. In between the page answers its user.
    await giveWay()
    if (load().number !== number) return
    // The scan may have found more images since the load began.
    const imageIds = idsOf(load().frames)
    await setStackImages(viewportId, imageIds, Math.max(0, imageIds.indexOf(first.imageId)))
    return tell({ type: 'opened', number })
  }

  const startFilling = (number: number) =>
    fillStack({
      viewportId,
      load,
      async read(frame) {
        // The host reads a disc in its own order. It would interrupt that for a file that is asked for, as if the user waited.
        if (isOnDisc) await vexa.whenReadFromCd(frame.instance.filePath)
        return read(frame, number)
      },
      onProgress(progress) {
        cell.onProgress(progress)
        if (progress) return
        reportIssues()
        cell.onFilled()
      },
    })

  function reportIssues(): void {
    const { modality } = cell.instances()[0] ?? {}
    reportUsage({ type: 'openIssues', reasonCounts: getSeriesIssueCounts(seriesUID), ...(modality && { modality }) })
  }

  function giveUp(error: unknown): void {
    setFirstImageStage(viewportId, undefined)
    cell.onGivenUp()
    console.error(`Failed to load series: ${redactLogText(messageOf(error))}`)
    noteIssue('series_load_failed', { seriesUID })
    if (loadErrorKey(error) !== 'pathNotAllowed') {
      const [first] = cell.instances()
      const decodeError = DECODE_ERRORS[error instanceof UnreadableImageError ? error.reason : '']
      reportUsage({ type: 'appError', area: 'open', code: 'other', error, modality: first?.modality, decodeError })
    }
    // The host may have read all files, so that the series would count as loaded. That none of its images can be shown is known only here.
    const failed = countLost(load())
    const { total } = loadedFiles(load())
    if (failed > 0 && failed === load().frames.length) cell.onProgress({ loaded: total, total, failed })
    cell.onProgress(null)
    reportIssues()
  }

  return {
    async carryOut(step, element, number) {
      switch (step.do) {
        case 'prepare':
          setFirstImageStage(viewportId, 'read')
          began.load = performance.now()
          cell.onProgress(loadedFiles(load()))
          await waitForNonZeroSize(element)
          began.reading = performance.now()
          return tell({ type: 'prepared', number })
        case 'read':
          await read(step.frame, number, step.isPatient)
          return
        case 'hear':
          await new Promise(requestAnimationFrame)
          return tell({ type: 'heard', number, frame: step.frame })
        case 'open':
          return open(step.frame, element, number)
        case 'welcome':
          setFirstImageStage(viewportId, undefined)
          // While a scan runs, the next image may take long, and many have been listed since the load began.
          cell.onProgress(loadedFiles(load()))
          return cell.onOpened()
        case 'giveUp':
          return giveUp(step.error)
        case 'replaceImages':
          return replaceStackImages(viewportId, idsOf(load().frames))
        case 'show':
          await stackView(viewportId)?.showImage(step.imageId)
          return cell.onPosition()
        case 'tellPosition':
          return cell.onPosition()
        case 'countFailed':
          return cell.onProgress({ ...loadedFiles(load()), failed: load().broken.size })
        case 'fill':
          filling ??= startFilling(number)
          return filling.run()
      }
    },
    fill: () => filling?.run(),
    stopFilling() {
      filling?.stop()
      filling = undefined
    },
  }
}
