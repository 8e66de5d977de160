/** Computes what is saved with a lesion besides its volume. */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isCt } from '#shared/images/modality.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { diametersOf, type Diameters } from '../../../workers/lesions/body/diameters.ts'
import { pixelsOf } from '../../../workers/lesions/body/pixels.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { giveWay, imageIdsForInstance, imageValues, valueUnitOf } from '../../imaging/index.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { outlinedSlices, spacingOf } from '../measured/outlined-slices.ts'
import type { Stack } from '../measured/stack.ts'

type LesionExtras = Pick<VolumeResultRecord, 'uncertainty' | 'voxelCount' | 'signal'>

type Series = { readonly modality?: string; readonly instances: readonly InstanceRecord[] }

/** Needs no worker, since it is quick enough to run while the user draws. */
export function lesionDiameters(drawing: LesionDrawing, stack: Stack): Diameters | undefined {
  const outlined = outlinedSlices(drawing, stack)
  const spacing = spacingOf(stack, outlined)
  return spacing && diametersOf(outlined, spacing)
}

export async function lesionExtras(drawing: LesionDrawing, stack: Stack, series: Series): Promise<LesionExtras> {
  const outlined = outlinedSlices(drawing, stack)
  const images = outlined.map(({ slice }) => stack.images[slice]!)
  const largest = { rows: Math.max(...images.map(({ rows }) => rows)), columns: Math.max(...images.map(({ columns }) => columns)) }
  const [figures, values] = await Promise.all([runJob('figures', { slices: outlined, image: largest }), signalOf(drawing, series)])
  const spacing = spacingOf(stack, outlined)
  if (!figures || !spacing) return { uncertainty: null, voxelCount: 0, signal: values }
  const voxelCm3 = (figures.step[0] * spacing.column * figures.step[1] * spacing.row * figures.step[2] * spacing.slice) / 1000
  return {
    uncertainty: { innerShellCm3: figures.inner * voxelCm3, outerShellCm3: figures.outer * voxelCm3 },
    voxelCount: figures.voxels,
    signal: values,
  }
}

/** An image that cannot be read has no values, and the cell says so. The lesion can be saved all the same. */
async function valuesOf(instance: InstanceRecord) {
  try {
    const [imageId = ''] = await imageIdsForInstance(instance)
    return { imageId, image: await imageValues(imageId) }
  } catch {
    return { imageId: '' }
  }
}

type Spread = { count: number; sum: number; min: number; max: number }
const noValues = (): Spread => ({ count: 0, sum: 0, min: Infinity, max: -Infinity })

function add(spread: Spread, value: number): void {
  if (!Number.isFinite(value)) return
  spread.count += 1
  spread.sum += value
  spread.min = Math.min(spread.min, value)
  spread.max = Math.max(spread.max, value)
}

/** Whether the images of a series are stored in several scales. Nobody knows that of one whose header has not been read. */
const haveOwnScales = (instances: readonly InstanceRecord[]): boolean =>
  new Set(instances.flatMap(({ rescale = [1, 0], isUnread, isDamaged }) => (isUnread || isDamaged ? [] : rescale.join(' ')))).size > 1

/**
 * The mean, lowest and highest value of the outlined pixels. CT values are Hounsfield units, except for maps of iodine and the like.
 * MR has no such unit, so the numbers are those stored in the file, unless each slice is stored in a scale of its own: there the same
 * number means another signal on the next slice. The whole series decides, or the figures would depend on where in it the lesion lies.
 */
async function signalOf({ regions }: LesionDrawing, { modality, instances }: Series): Promise<LesionExtras['signal']> {
  const isInHu = isCt(modality)
  let unit: NonNullable<LesionExtras['signal']>['unit'] = 'signal'
  const [stored, converted] = [noValues(), noValues()]
  for (const instance of instances) {
    const region = regions.get(instance.sopInstanceUID ?? '')
    if (!region) continue
    await giveWay()
    const { imageId, image } = await valuesOf(instance)
    if (!image) continue
    if (isInHu && valueUnitOf(imageId) === 'HU') unit = 'HU'
    const { x, y, width, inside } = pixelsOf(region)
    for (let at = inside.indexOf(1); at >= 0; at = inside.indexOf(1, at + 1)) {
      const column = x + (at % width)
      const row = y + Math.floor(at / width)
      if (column >= image.columns || row >= image.rows) continue
      const index = row * image.columns + column
      add(converted, image.values[index]!)
      if (!isInHu) add(stored, image.storedAt(index))
    }
  }
  const isConverted = isInHu || haveOwnScales(instances)
  const { count, sum, min, max } = isConverted ? converted : stored
  return count > 0 ? { mean: sum / count, min, max, unit } : null
}
