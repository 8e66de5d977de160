/** What is to be done while a series loads, on the cell's viewport and in its files. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { redactLogText } from '#shared/errors/log-text.ts'
import type { SeriesLoadProgress } from '#shared/studies/series-queries.ts'
import { reportUsage } from '../../analytics/index.ts'
import {
  enableStackViewport, ensureImagingInitialized, getSeriesIssueCounts, noteIssue, replaceStackImages, setStackImages, stackView,
  type ImageId, type StackPrefetch,
} from '../../imaging/index.ts'
import { waitForNonZeroSize } from './element-size.ts'
import { fillStack, loadedFiles } from './fill-stack.ts'
import { setFirstImageStage } from './first-image-stage.ts'
import { loadErrorKey, messageOf } from './load-error.ts'
import { readFrame, type FrameOutcome } from './read-frame.ts'
import type { LoadEvent, LoadStep, SeriesLoad } from './series-load.ts'
import { spokesmenOf } from './spokesmen.ts'
import { idsOf, type StackFrame } from './stack-frames.ts'

export type LoadingCell = {
  readonly viewportId: string
  readonly seriesUID: string
  readonly isOnDisc: boolean
  instances(): readonly InstanceRecord[]
  /** The first image is there. Its viewport is made once this settles. */
  onRead(imageId: ImageId): Promise<void>
  /** The first image is on the stack and about to be drawn. */
  onOpened(): void
  /** Another slice is on screen, or the same one has another number; a slice that is named is on its way. */
  onPosition(slice?: number): void
  /** Counted in files; null once loading has ended. */
  onProgress(progress: SeriesLoadProgress | null): void
  /** Nothing is left to load. */
  onFilled(): void
  /** There will be no picture. */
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

  /** Nothing once another load has begun. */
  async function read(frame: StackFrame, number: number, isPatient = true): Promise<FrameOutcome | undefined> {
    const isWanted = () => load().number === number
    const isFirst = load().phase === 'loading'
    const onDecode = () => isFirst && setFirstImageStage(viewportId, 'decode')
    const outcome = await readFrame(frame, { isWanted, isPatient, onDecode })
    if (!outcome || !isWanted()) return undefined
    if (!outcome.ok && outcome.lost === 'frame') noteIssue('slice_decode_failed', { seriesUID })
    void tell({ type: 'read', number, frame, outcome })
    return outcome
  }

  /** The first image waits for the one that speaks for its window; a disc would take too long. */
  async function readSpokesman(first: StackFrame, number: number): Promise<void> {
    const spokesman = isOnDisc ? undefined : spokesmenOf(cell.instances()).get(first.imageId)
    if (spokesman && spokesman.imageId !== first.imageId) await readFrame(spokesman, { isWanted: () => load().number === number, isPatient: false })
  }

  async function open(first: StackFrame, element: HTMLDivElement, number: number): Promise<void> {
    setFirstImageStage(viewportId, 'render')
    await readSpokesman(first, number)
    await cell.onRead(first.imageId)
    await ensureImagingInitialized()
    if (load().number !== number) return
    enableStackViewport(element, viewportId)
    // A scan may have found others meanwhile.
    const imageIds = idsOf(load().frames)
    await setStackImages(viewportId, imageIds, Math.max(0, imageIds.indexOf(first.imageId)))
    return tell({ type: 'opened', number })
  }

  const startFilling = (number: number) =>
    fillStack({
      viewportId,
      load,
      async read(frame) {
        // A disc is read in the host's order. Asking for a file means that the user waits for it.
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
      reportUsage({ type: 'appError', area: 'open', code: 'other', error, modality: cell.instances()[0]?.modality })
    }
    cell.onProgress(null)
    reportIssues()
  }

  return {
    async carryOut(step, element, number) {
      switch (step.do) {
        case 'prepare':
          setFirstImageStage(viewportId, 'read')
          cell.onProgress(loadedFiles(load()))
          await waitForNonZeroSize(element)
          return tell({ type: 'prepared', number })
        case 'read':
          // At the same time, so that the first image comes no later.
          if (load().phase === 'loading') void readSpokesman(step.frame, number)
          await read(step.frame, number, step.isPatient)
          return
        case 'open':
          return open(step.frame, element, number)
        case 'welcome':
          setFirstImageStage(viewportId, undefined)
          return cell.onOpened()
        case 'giveUp':
          return giveUp(step.error)
        case 'replaceImages':
          return replaceStackImages(viewportId, idsOf(load().frames))
        case 'show':
          await stackView(viewportId)?.showSlice(step.slice)
          return cell.onPosition()
        case 'tellPosition':
          return cell.onPosition(step.slice)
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
