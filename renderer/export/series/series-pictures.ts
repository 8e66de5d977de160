/** Takes a picture of each slice of a cell, one after the other. */
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { cellView, type PictureSize } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { isReady, keepPresentation, paramsFor, readyCell } from '../job/export-cells.ts'
import { ExportFailure } from '../job/export-failure.ts'
import type { ExportJob } from '../job/export-job.ts'
import { sizeFor, takePicture } from '../picture/take-picture.ts'

/**
 * A slice that cannot be shown is tried again for this long, since lost graphics come back and drives need time to
 * start.
 */
const PATIENCE_MS = 5000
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

type Slice = { readonly index: number; readonly first: FrameSize | undefined; readonly presentAgain: () => void }

/** Takes the picture only if the wanted slice is on screen. When a slice cannot be shown, the one before it stays there. */
async function pictureOf(cell: Cell, { index, first, presentAgain }: Slice, settings: ExportSettings, signal: AbortSignal) {
  await readyCell(() => cell, PATIENCE_MS, signal)
  signal.throwIfAborted()
  const view = () => cellView(cell.viewportId)
  await untilAborted(signal, view()?.showSlice(index) ?? Promise.resolve())
  await untilAborted(signal, cell.look.settled())
  if (!isReady(cell) || view()?.slice().shown !== index) return undefined
  presentAgain()
  const params = paramsFor(cell, settings)
  return takePicture(params, sizeLike(params, first))
}

async function patientPictureOf(cell: Cell, slice: Slice, settings: ExportSettings, signal: AbortSignal): Promise<ImageData> {
  for (const end = performance.now() + PATIENCE_MS; ; await new Promise((resolve) => setTimeout(resolve, RETRY_MS))) {
    const picture = await pictureOf(cell, slice, settings, signal)
    if (picture) return picture
    if (performance.now() > end) throw new ExportFailure('captureSliceFailed', { index: slice.index + 1 })
  }
}

export async function* seriesPictures(cell: Cell, { settings, signal }: ExportJob): AsyncGenerator<SlicePicture> {
  const total = cellView(cell.viewportId)?.slice().total ?? 0
  if (total < 1) throw new ExportFailure('noSlices')
  const presentAgain = keepPresentation()
  let first: FrameSize | undefined
  for (let index = 0; index < total; index++) {
    const picture = await patientPictureOf(cell, { index, first, presentAgain }, settings, signal)
    const { width, height } = picture
    // Pictures of the images' own sizes may differ from each other, but the frames of a video may not.
    if (settings.resolution !== 'native' || settings.kind === 'seriesVideo') first ??= { width, height }
    yield { slice: index + 1, total, picture }
  }
}
