/** The active cell as one picture, or its whole series. */
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import { untilAborted } from '#shared/until-aborted.ts'
import { noteIssue, stackView } from '../../imaging/index.ts'
import { activeSeriesUID, findSeries, isSeriesGrowing, scanSession, viewportSlots, type ScanSessionState } from '../../session/index.ts'
import { encodePicture } from '../formats/encode-picture.ts'
import { fileFilter } from '../formats/file-format.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import { paramsFor, readyActiveCell, type ExportCell } from '../job/export-cells.ts'
import { ExportFailure, fromHost } from '../job/export-failure.ts'
import { SAVING, type ExportJob, type SavedReply } from '../job/export-job.ts'
import { baseName, sliceNumber } from '../job/file-names.ts'
import { takePicture } from '../picture/take-picture.ts'
import { saveZip } from '../series/save-zip.ts'

async function savePicture(cell: ExportCell, name: string, { settings, signal, report }: ExportJob): Promise<SavedReply> {
  report({ current: 0, total: 1, label: (t) => t('exportProgress.capturing') })
  const params = paramsFor(cell, settings)
  const picture = await takePicture(params)
  const image = picture && (await encodePicture(picture, settings))
  if (!image) throw new ExportFailure('captureViewportFailed')
  signal.throwIfAborted()
  const format = IMAGE_FORMATS[settings.imageFormat]
  const fileName = `${name}_slice${sliceNumber(params.overlayContext.sliceIndex)}.${format.extensions[0]}`
  report(SAVING)
  return fromHost(vexa.saveExportFile(image, fileName, [fileFilter(format)]))
}

const activeSeries = ({ index }: ScanSessionState) => findSeries(index, activeSeriesUID(viewportSlots.getState()))?.series

/** Settles once the cell holds everything that belongs to its series. */
async function awaitWholeSeries({ handle, viewportId }: ExportCell, { signal, report }: ExportJob): Promise<void> {
  const isComplete = (session: ScanSessionState) => {
    const series = activeSeries(session)
    return !series || !isSeriesGrowing(session, series)
  }
  if (!isComplete(scanSession.getState())) {
    report({ current: 0, total: 0, label: (t) => t('exportProgress.waitingForScan') })
    let stop = () => {}
    const complete = new Promise<void>((resolve) => (stop = scanSession.subscribe((session) => isComplete(session) && resolve())))
    await untilAborted(signal, complete).finally(stop)
  }
  const series = activeSeries(scanSession.getState())
  if (!series || !stackView(viewportId) || (await handle.resyncStack()) === getSeriesFrameCount(series)) return
  noteIssue('export_slice_count_mismatch')
  // The cell hears of new images a moment after the list does.
  await new Promise((resolve) => setTimeout(resolve, 500))
  if ((await handle.resyncStack()) !== getSeriesFrameCount(series)) throw new ExportFailure('seriesIncomplete')
}

export async function saveActiveCell(job: ExportJob): Promise<SavedReply> {
  const { settings, signal } = job
  const cell = await readyActiveCell(signal)
  signal.throwIfAborted()
  if (!cell) throw new ExportFailure('failed', { text: (t) => t('scan.viewerNotReady') })
  const name = baseName(activeSeries(scanSession.getState()) ?? {}, settings.anonymize)
  if (settings.kind === 'current') return savePicture(cell, name, job)
  // It can take a while to the first slice, and the user may want to stop by then.
  job.report({ current: 0, total: 0, label: (t) => t('exportProgress.capturing') })
  await awaitWholeSeries(cell, job)
  if (settings.kind === 'seriesZip') return saveZip(cell, name, job)
  const { saveVideo } = await import('../series/save-video.ts')
  return saveVideo(cell, name, job)
}
