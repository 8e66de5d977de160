/** How long it takes to grow and to smooth a lesion of 7 million voxels, compared with reading each voxel once. */
import { grow } from '../../workers/lesions/growing/grow.ts'
import { smoothAll } from '../../workers/lesions/growing/smooth-outline.ts'
import type { Figure } from '../figure.ts'

const [SIDE, SLICES] = [300, 150]
const RADIUS = 140
const [INSIDE, OUTSIDE] = [60, 10]
const IMAGE = { rows: 512, columns: 512 }

function timeOf<Result>(work: () => Result): readonly [ms: number, result: Result] {
  const start = performance.now()
  const result = work()
  return [performance.now() - start, result]
}

export async function benchLesions(): Promise<Figure[]> {
  const voxels = Float32Array.from({ length: SIDE * SIDE * SLICES }, (_, at) =>
    Math.hypot((at % SIDE) - SIDE / 2, (Math.floor(at / SIDE) % SIDE) - SIDE / 2) < RADIUS ? INSIDE : OUTSIDE)
  const [reading] = timeOf(() => voxels.reduce((count, value) => (value === INSIDE ? count + 1 : count), 0))
  const [grown, result] = timeOf(() =>
    grow({
      voxels, size: [SIDE, SIDE, SLICES], corner: [100, 100], image: [IMAGE.columns, IMAGE.rows], seed: [SIDE / 2, SIDE / 2, SLICES / 2], low: INSIDE, high: INSIDE,
      taken: [], mostVoxels: voxels.length,
    }))
  const regions = result.ok ? result.regions.flatMap((region) => (region ? [{ region, image: IMAGE }] : [])) : []
  const [smoothed] = timeOf(() => smoothAll(regions))
  const baseline = { name: 'reading', value: reading }
  return [
    { name: 'growing', unit: 'ms', value: grown, baseline },
    { name: 'smoothing', unit: 'ms', value: smoothed, baseline },
  ]
}
