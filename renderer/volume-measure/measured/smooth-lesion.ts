/*
 * Takes the outlines that lie on images of the stack, has a job smooth them, and writes the
 * results back in a single edit. The edit starts from the drawing as it is by then, not from the
 * one that was sent.
 */
import type { OnProgress } from '../../../workers/lesions/run/jobs.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { drawingOf, editLesion, withRegion } from './edit-lesion.ts'
import { stackIn, type MeasuredCell } from './measured-cell.ts'
import { imageOf } from './stack.ts'

/** Smooths all outlines of a lesion. One that the user changes meanwhile stays as he has drawn it. */
export async function smoothLesion(cell: MeasuredCell, lesionId: string, onProgress: OnProgress): Promise<'smoothDone' | 'smoothMax' | 'smoothNone'> {
  const stack = stackIn(cell)
  const before = [...(drawingOf(cell, lesionId)?.regions ?? [])].flatMap(([uid, region]) => {
    const image = imageOf(stack, uid)
    return image ? [{ uid, region, image }] : []
  })
  if (before.length === 0) return 'smoothNone'
  const smoothed = await runJob('smooth', before.map(({ region, image }) => ({ region, image })), { onProgress })
  editLesion(cell, lesionId, (drawing) =>
    before.reduce((changed, { uid, region }, index) => {
      const smoother = smoothed[index]
      // Regions are compared by identity, so an outline replaced or removed during the job is left
      // alone. Results are matched to outlines by their index in before.
      return smoother && drawing.regions.get(uid) === region ? withRegion(changed, uid, smoother) : changed
    }, drawing))
  return smoothed.some(Boolean) ? 'smoothDone' : 'smoothMax'
}
