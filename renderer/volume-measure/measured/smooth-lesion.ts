import type { OnProgress } from '../../../workers/lesions/run/jobs.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { drawingOf, editLesion, withRegion } from './edit-lesion.ts'
import type { MeasuredCell } from './measured-cell.ts'

/** Smooths all outlines of a lesion. One that the user changes meanwhile stays as he has drawn it. */
export async function smoothLesion(cell: MeasuredCell, lesionId: string, onProgress: OnProgress): Promise<'smoothDone' | 'smoothMax' | 'smoothNone'> {
  const before = [...(drawingOf(cell, lesionId)?.regions ?? [])]
  if (before.length === 0) return 'smoothNone'
  const smoothed = await runJob('smooth', before.map(([, region]) => region), { onProgress })
  editLesion(cell, lesionId, (drawing) =>
    before.reduce((changed, [uid, region], index) => {
      const smoother = smoothed[index]
      return smoother && drawing.regions.get(uid) === region ? withRegion(changed, uid, smoother) : changed
    }, drawing))
  return smoothed.some(Boolean) ? 'smoothDone' : 'smoothMax'
}
