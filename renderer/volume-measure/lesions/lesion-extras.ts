/** What is kept of a lesion besides its volume. */
import type { VolumeResultRecord } from '#shared/volume-records.ts'
import { boxAround, sample } from '../../../workers/lesions/body/sample.ts'
import type { LesionSlice } from '../../../workers/lesions/body/body.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { imageIdsForInstance, imageValues } from '../../imaging/index.ts'
import type { LesionDrawing } from './lesion.ts'
import { outlinedSlices, spacingOf, type Stack } from './outlined-slices.ts'

export type LesionExtras = Pick<VolumeResultRecord, 'uncertainty' | 'voxelCount' | 'signal'>

type Lesion = { readonly drawing: LesionDrawing; readonly images: Stack; readonly sliceSpacingMm: number; readonly modality: string | undefined }

export async function lesionExtras({ drawing, images, sliceSpacingMm, modality }: Lesion, signal?: AbortSignal): Promise<LesionExtras> {
  const slices = outlinedSlices(drawing, images)
  const spacing = spacingOf(images, sliceSpacingMm)
  const [figures, values] = await Promise.all([runJob('figures', slices, { signal }), signalOf(slices, images, modality === 'CT', signal)])
  if (!figures || !spacing) return { uncertainty: null, voxelCount: 0, signal: values }
  const voxelCm3 = (figures.step[0] * spacing.column * figures.step[1] * spacing.row * figures.step[2] * spacing.slice) / 1000
  return {
    uncertainty: { innerShellCm3: figures.inner * voxelCm3, outerShellCm3: figures.outer * voxelCm3 },
    voxelCount: figures.voxels,
    signal: values,
  }
}

/** Of the pixels whose centres are outlined. CT has Hounsfield units; what MR means by its values only the file's own numbers say. */
async function signalOf(slices: readonly LesionSlice[], images: Stack, isCt: boolean, signal?: AbortSignal): Promise<LesionExtras['signal']> {
  let [count, sum, min, max] = [0, 0, Infinity, -Infinity]
  for (const { slice, region } of slices) {
    const [imageId] = await imageIdsForInstance(images[slice]!)
    const image = imageId && (await imageValues(imageId))
    signal?.throwIfAborted()
    if (!image) continue
    const box = boxAround([region])
    for (const [at, isInside] of sample(region, box).entries()) {
      const column = box.x + (at % box.width)
      const row = box.y + Math.floor(at / box.width)
      if (isInside === 0 || column >= image.columns || row >= image.rows) continue
      const index = row * image.columns + column
      const value = isCt ? image.values[index]! : image.storedAt(index)
      if (!Number.isFinite(value)) continue
      count += 1
      sum += value
      min = Math.min(min, value)
      max = Math.max(max, value)
    }
  }
  return count > 0 ? { mean: sum / count, min, max, unit: isCt ? 'HU' : 'signal' } : null
}
