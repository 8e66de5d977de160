import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { cellView, type Presentation } from '../../imaging/index.ts'
import { copyPicture, isSamePicture, type Cell } from '../../viewer/index.ts'
import { measuredSeriesOf, stackIn } from '../measured/measured-cell.ts'
import { bestIndex } from '../results/saved-images.ts'
import { bringIntoSight, imageAt } from '../results/place-of-saved.ts'

/** Nobody waits longer for a copy, and by then he may have put something else on the clipboard. */
const LIMIT_MS = 15_000

const inTime = (isShown: Promise<boolean>) => Promise.race([isShown, new Promise<false>((resolve) => setTimeout(resolve, LIMIT_MS, false))])

/**
 * Copies the image on which a saved lesion is largest to the clipboard. The cell shows that image for a moment and then
 * returns to its own, unless the user has gone elsewhere. Answers what there is to say about the copy, and undefined if there is none.
 */
export async function copySavedPicture(cell: Cell, record: VolumeResultRecord): Promise<string | undefined> {
  const before = cell.picture()
  const index = bestIndex(record, stackIn(cell).images.map(({ uid }) => uid))
  const imageId = index === undefined ? undefined : imageAt(cell, index)
  const report = { type: 'volumeMeasured', method: record.method, exportKind: 'png', modality: measuredSeriesOf(cell.listed.getState()).modality } as const
  let centre: Presentation['centre'] | undefined
  try {
    const isThere = !imageId || (await inTime(cell.goTo({ imageId })))
    if (imageId && isThere) {
      centre = cellView(cell.viewportId)?.presentation().centre
      bringIntoSight(cell, record)
    }
    const remark = isThere ? await copyPicture(cell, imageId ? { imageId } : undefined) : undefined
    if (remark === undefined) reportUsage({ ...report, step: 'error', reason: 'export_failed' })
    reportUsage({ ...report, step: 'export' })
    return remark
  } catch (error) {
    console.error('[volumeMeasure] the image was not copied:', error)
    return undefined
  } finally {
    if (imageId && before && isSamePicture(cell.picture(), { imageId })) {
      if (centre) cellView(cell.viewportId)?.present({ centre })
      void cell.goTo(before)
    }
  }
}
