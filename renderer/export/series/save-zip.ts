import { untilAborted } from '#shared/until-aborted.ts'
import type { Cell } from '../../viewer/index.ts'
import { encodePicture } from '../formats/encode-picture.ts'
import { IMAGE_FORMATS } from '../formats/image-formats.ts'
import { ExportFailure, fromHost } from '../job/export-failure.ts'
import type { ExportJob, SavedReply } from '../job/export-job.ts'
import { sliceNumber } from '../job/file-names.ts'
import { inExportSession } from './export-session.ts'
import { seriesPictures } from './series-pictures.ts'

/** Saves a ZIP archive with a picture of each slice. */
export function saveZip(cell: Cell, name: string, job: ExportJob): Promise<SavedReply> {
  const { settings, signal, report } = job
  return inExportSession(async (sessionId) => {
    for await (const { slice, total, picture } of seriesPictures(cell, job)) {
      const image = await encodePicture(picture, settings)
      if (!image) throw new ExportFailure('captureSliceFailed', { index: slice })
      const fileName = `slice_${sliceNumber(slice, total)}.${IMAGE_FORMATS[settings.imageFormat].extensions[0]}`
      await fromHost(vexa.writeExportFrame({ sessionId, fileName, data: image }))
      report({ current: slice, total, label: (t) => t('exportProgress.capturingSlice', { current: slice, total }) })
    }
    return untilAborted(signal, fromHost(vexa.finalizeZipExport({ sessionId, defaultName: `${name}_series.zip` })))
  })
}
