import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { reportUsage } from '../../analytics/index.ts'
import { copyPicture, type Cell } from '../../viewer/index.ts'
import { measuredSeriesOf, stackIn } from '../measured/measured-cell.ts'
import { bestIndex } from '../results/saved-images.ts'

/** The time that it takes until the slice and all drawings on it are on screen. */
const SETTLES_MS = 80

const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve))

/**
 * Copies the image on which a saved lesion is largest to the clipboard. The cell shows that image for a moment and then
 * returns to its own.
 */
export async function copySavedPicture(cell: Cell, record: VolumeResultRecord): Promise<boolean> {
  const { showSlice } = cell
  const before = cell.image.getState().sliceIndex
  const images = stackIn(cell).images.map(({ uid }) => uid)
  const index = bestIndex(record, images)
  const isElsewhere = index !== undefined && index + 1 !== before
  const report = { type: 'volumeMeasured', method: record.method, exportKind: 'png', modality: measuredSeriesOf(cell.listed.getState()).modality } as const
  try {
    if (isElsewhere) {
      showSlice(index + 1)
      await nextFrame()
      await nextFrame()
      await new Promise((resolve) => setTimeout(resolve, SETTLES_MS))
    }
    const isCopied = await copyPicture(cell)
    if (!isCopied) reportUsage({ ...report, step: 'error', reason: 'export_failed' })
    reportUsage({ ...report, step: 'export' })
    return isCopied
  } catch (error) {
    console.error('[volumeMeasure] the image was not copied:', error)
    return false
  } finally {
    if (isElsewhere) showSlice(before)
  }
}
