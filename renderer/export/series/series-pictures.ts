/** All slices of a cell, one picture after the other. */
import type { ExportSettings } from '#shared/windows/export-settings.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { cellView, type PictureSize } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'
import type { CaptureParams } from '../job/capture-params.ts'
import { isReady, keepPresentation, paramsFor, readyCell } from '../job/export-cells.ts'
import { ExportFailure } from '../job/export-failure.ts'
import type { ExportJob } from '../job/export-job.ts'
import { sizeFor, takePicture } from '../picture/take-picture.ts'

/** Graphics get lost and come back, and drives need time to start. */
const PATIENCE_MS = 5000
const RETRY_MS = 250

export type SlicePicture = {
  /** From 1 on. */
  readonly slice: number
  readonly total: number
  readonly picture: ImageData
}

type Frame = Pick<PictureSize, 'width' | 'height'>

/** All pictures have one size, also when the window changes its own meanwhile. */
function sizeLike(params: CaptureParams, first: Frame | undefined): PictureSize | undefined {
  const own = sizeFor(params)
  if (!own || !first || (own.width === first.width && own.height === first.height)) return own
  const { width, height } = first
  return { width, height, scale: own.scale * Math.min(width / own.width, height / own.height) }
}

type Slice = { readonly index: number; readonly first: Frame | undefined; readonly wear: () => void }

/** Only what is on the viewport for sure: a slice that cannot be shown leaves its neighbour there. */
async function pictureOf(cell: Cell, { index, first, wear }: Slice, settings: ExportSettings, signal: AbortSignal) {
  await readyCell(() => cell, PATIENCE_MS, signal)
  signal.throwIfAborted()
  const view = () => cellView(cell.viewportId)
  await untilAborted(signal, view()?.showSlice(index) ?? Promise.resolve())
  if (!isReady(cell) || view()?.slice().shown !== index) return undefined
  wear()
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
  const wear = keepPresentation()
  let first: Frame | undefined
  for (let index = 0; index < total; index++) {
    const picture = await patientPictureOf(cell, { index, first, wear }, settings, signal)
    const { width, height } = picture
    // At their own size images may differ.
    if (settings.resolution !== 'native' || settings.kind === 'seriesVideo') first ??= { width, height }
    yield { slice: index + 1, total, picture }
  }
}
