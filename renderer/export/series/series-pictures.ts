/** Takes a picture of each slice of a cell, one after the other. */
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { cellView, mayBeShownNow, type PictureSize } from '../../imaging/index.ts'
import { activeCell, grid } from '../../session/index.ts'
import { isSamePicture, type Cell, type Picture } from '../../viewer/index.ts'
import { pause } from '../../ui/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { keepPresentation, paramsFor } from '../job/export-cells.ts'
import { ExportFailure } from '../job/export-failure.ts'
import type { ExportJob } from '../job/export-job.ts'
import { numberRanges } from '../job/number-ranges.ts'
import { sizeFor, takePicture } from '../picture/take-picture.ts'

/**
 * A slice that cannot be shown is tried again for this long, since lost graphics come back and drives need time to
 * start.
 */
const PATIENCE_MS = 15_000
const RETRY_MS = 250

export type SlicePicture = {
  /** The number of the slice, counted from 1. */
  readonly slice: number
  readonly total: number
  readonly picture: ImageData
}

type FrameSize = Pick<PictureSize, 'width' | 'height'>

/** Answers the size of the next picture. It is that of the first one, even if the window has changed its size since. */
function sizeLike(params: CaptureParams, first: FrameSize | undefined): PictureSize | undefined {
  const own = sizeFor(params)
  if (!own || !first || (own.width === first.width && own.height === first.height)) return own
  const { width, height } = first
  return { width, height, scale: own.scale * Math.min(width / own.width, height / own.height) }
}

type Wanted = { readonly picture: Picture; readonly slice: number; readonly first: FrameSize | undefined; readonly presentAgain: () => void }

/** Takes the picture only if the wanted slice is on screen. When a slice cannot be shown, another one stays there. */
async function pictureOf(cell: Cell, { picture, first, presentAgain }: Wanted, settings: ExportSettings, signal: AbortSignal) {
  await untilAborted(signal, cell.goTo(picture))
  if (!isSamePicture(await cell.settled(signal), picture)) return undefined
  presentAgain()
  const params = paramsFor(cell, settings)
  return takePicture(params, sizeLike(params, first))
}

/** Answers undefined for an image that is damaged, and for one whose file is not there at the given time. */
async function patientPictureOf(cell: Cell, wanted: Wanted, { settings, signal }: ExportJob, filesUntil: number): Promise<ImageData | undefined> {
  const imageId = 'imageId' in wanted.picture ? wanted.picture.imageId : ''
  for (const end = performance.now() + PATIENCE_MS; ; await pause(RETRY_MS)) {
    const isBroken = cell.loader.state.getState().broken.has(imageId)
    if (isBroken && (performance.now() > filesUntil || !(await mayBeShownNow(imageId)))) return undefined
    const picture = await pictureOf(cell, wanted, settings, signal)
    signal.throwIfAborted()
    if (picture) return picture
    if (performance.now() > end) throw new ExportFailure('captureSliceFailed', { index: wanted.slice })
  }
}

/** Answers a function that shows the picture again, as it was. It does nothing if the user has opened another series meanwhile. */
function keepView(cell: Cell, picture: Picture, presentAgain: () => void): () => Promise<void> {
  const look = cellView(cell.viewportId)?.presentation()
  return async () => {
    if (activeCell(grid.getState()) !== cell || !(await cell.goTo(picture))) return
    presentAgain()
    if (look) cellView(cell.viewportId)?.present(look)
  }
}

/** All pictures are of one kind: the acquired images or one rebuilt plane, whichever is on screen at first. */
export async function* seriesPictures(cell: Cell, job: ExportJob): AsyncGenerator<SlicePicture> {
  const { settings, signal, remark } = job
  const begun = await cell.settled(signal)
  signal.throwIfAborted()
  const view = cellView(cell.viewportId)
  if (!begun || !view) throw new ExportFailure('noSlices')
  const [{ total }, imageIds] = [view.slice(), view.imageIds()]
  const presentAgain = keepPresentation()
  const bringBack = keepView(cell, begun, presentAgain)
  let first: FrameSize | undefined
  let isEmpty = true
  /** The numbers of the acquired images that cannot be had. */
  const lost: number[] = []
  // When a drive is pulled out, all its files are waited for together.
  let filesUntil = performance.now() + PATIENCE_MS
  try {
    for (let slice = 1; slice <= total; slice++) {
      const wanted = 'plane' in begun ? { plane: begun.plane, slice } : { imageId: imageIds[slice - 1]! }
      const picture = await patientPictureOf(cell, { picture: wanted, slice, first, presentAgain }, job, filesUntil)
      if (!picture) {
        lost.push(slice)
        continue
      }
      const { width, height } = picture
      // Pictures of the images' own sizes may differ from each other, but the frames of a video may not.
      if (settings.resolution !== 'native' || settings.kind === 'seriesVideo') first ??= { width, height }
      yield { slice, total, picture }
      isEmpty = false
      filesUntil = performance.now() + PATIENCE_MS
    }
    if (isEmpty) throw new ExportFailure('captureFrameFailed')
    const isRebuilt = 'plane' in begun
    if (isRebuilt) {
      const { frames, broken } = cell.loader.state.getState()
      for (const [index, { imageId }] of frames.entries()) if (broken.has(imageId)) lost.push(index + 1)
    }
    const told = { count: lost.length, numbers: numberRanges(lost) }
    if (lost.length > 0) remark((t) => t(isRebuilt ? 'exportProgress.gaps' : 'exportProgress.leftOut', told))
  } finally {
    await bringBack()
  }
}
