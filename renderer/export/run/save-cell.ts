/** Saves the image in the active cell, or the whole series that it belongs to. */
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { stackView } from '../../imaging/index.ts'
import { activeCell, grid, isWholeSeries, scanSession, wholeSeries } from '../../session/index.ts'
import { i18n } from '../../ui/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { encodePicture } from '../formats/encode-picture.ts'
import { fileFilter } from '../formats/file-format.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import { paramsFor, planeOf, READY_LIMIT_MS, settledActiveCell } from '../job/export-cells.ts'
import { whyNoPicture } from '../job/exportable.ts'
import { ExportFailure } from '../job/export-failure.ts'
import type { ExportJob, SavedReply } from '../job/export-job.ts'
import { baseName, sliceNumber } from '../job/file-names.ts'
import { saveFile } from '../job/save-file.ts'
import { takePicture } from '../picture/take-picture.ts'
import { saveZip } from '../series/save-zip.ts'

async function savePicture(cell: Cell, name: string, { settings, signal, report }: ExportJob): Promise<SavedReply> {
  report({ current: 0, total: 1, label: (t) => t('exportProgress.capturing') })
  const params = paramsFor(cell, settings)
  const picture = await takePicture(params)
  const image = picture && (await encodePicture(picture, settings))
  if (!image) throw new ExportFailure('captureViewportFailed')
  signal.throwIfAborted()
  const format = IMAGE_FORMATS[settings.imageFormat]
  const fileName = `${name}_slice${sliceNumber(params.overlayContext.sliceIndex)}.${format.extensions[0]}`
  return saveFile(image, fileName, fileFilter(format), signal)
}

/**
 * Waits until all images of the series are found. The series may be split into several meanwhile, so the active cell is
 * asked for again.
 */
async function wholeCell({ seriesUID }: Cell, { signal, report }: ExportJob): Promise<Cell> {
  if (!isWholeSeries(scanSession.getState(), seriesUID)) {
    report({ current: 0, total: 0, label: (t) => t('exportProgress.waitingForScan') })
    await untilAborted(signal, wholeSeries(seriesUID))
  }
  const cell = await requireActiveCell(signal, SCANNED_LIMIT_MS)
  await untilAborted(signal, cell.reformat.completed())
  const frameCount = getSeriesFrameCount(cell.listed.getState().series)
  if (!stackView(cell.viewportId) || cell.loader.state.getState().frames.length === frameCount) return cell
  throw new ExportFailure('seriesIncomplete')
}

/** Once the whole series is found, it may take this long until it is shown, and the user has waited for it. */
const SCANNED_LIMIT_MS = 60_000

async function requireActiveCell(signal: AbortSignal, limitMs: number): Promise<Cell> {
  const cell = await settledActiveCell(AbortSignal.any([signal, AbortSignal.timeout(limitMs)]))
  signal.throwIfAborted()
  if (!cell) throw new ExportFailure('failed', { text: whyNoPicture(activeCell(grid.getState())) })
  return cell
}

export async function saveActiveCell(job: ExportJob): Promise<SavedReply> {
  const { settings, signal } = job
  // The progress dialog has the button to cancel, and the picture may take long to come.
  job.report({ current: 0, total: 0, label: (t) => t('exportProgress.capturing') })
  const shown = await requireActiveCell(signal, READY_LIMIT_MS)
  const plane = planeOf(shown)
  const name = baseName(shown.listed.getState().series, settings.anonymize, plane && i18n.t(`viewer:mpr.planes.${plane}`))
  if (settings.kind === 'current') return savePicture(shown, name, job)
  const cell = await wholeCell(shown, job)
  if (settings.kind === 'seriesZip') return saveZip(cell, name, job)
  const { saveVideo } = await import('../series/save-video.ts')
  return saveVideo(cell, name, job)
}
