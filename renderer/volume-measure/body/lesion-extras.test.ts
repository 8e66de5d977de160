/*
 * Runs the figures, signal and diameters of a lesion against four small mocked images, 5 mm apart.
 * Values are chosen so that converted and stored numbers differ, which shows which of the two the
 * signal was taken from. `Worker` is stubbed as undefined, so the figures are computed without a
 * worker thread.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import { BODY_SIDE } from '../../../workers/lesions/job-limits.ts'
import { lesionDiameters, lesionExtras } from './lesion-extras.ts'
import { NOTHING_DRAWN } from '../../lesions/index.ts'
import { stackOf } from '../measured/stack.ts'

const slopeOf = (imageId: string) => (imageId === 'b' ? 0.5 : 1)

/**
 * Images of 3 x 3 pixels with the values 0 to 8. The file stores these plus 1000, and on image b twice that. The last images are in
 * colour, and damaged.
 */
vi.mock('../../imaging/index.ts', () => ({
  giveWay: async () => {},
  imageIdsForInstance: async ({ sopInstanceUID }: InstanceRecord) => [sopInstanceUID],
  async imageValues(imageId: string) {
    if (imageId === 'damaged') throw new Error('cut off')
    if (imageId === 'colour') return undefined
    // Value 3 is stored as 1003 on image a and as 2006 on image b. The NaN at place 6 affects the
    // converted values only, as `storedAt` still answers 1006 there.
    return { columns: 3, rows: 3, values: [0, 1, 2, 3, 4, 5, NaN, 7, 8], storedAt: (at: number) => (at + 1000) / slopeOf(imageId) }
  },
  valueUnitOf: () => 'HU',
}))
beforeEach(() => vi.stubGlobal('Worker', undefined))

/**
 * Rows and columns are far larger than the mocked 3 x 3 values to make room for the large lesion
 * below. Pixel spacing lists the row step first: 2 mm down, 1 mm across.
 */
const instance = (sopInstanceUID: string, z: number, changes: Partial<InstanceRecord> = {}): InstanceRecord => ({
  filePath: sopInstanceUID, hasPixelData: true, sopInstanceUID, rows: 2000, columns: 2000, imagePositionPatient: [0, 0, z], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  pixelSpacing: [2, 1], rescale: [slopeOf(sopInstanceUID), -1000], ...changes,
})
/**
 * The damaged image has no `rescale`. Its flag keeps the default scale from counting as a second
 * one, which would switch MR to converted values.
 */
const instances = [instance('a', 0), instance('b', 5), instance('colour', 10), instance('damaged', 15, { rescale: undefined, isDamaged: true })]
const block = (x: number, width: number, height: number): Region => ({ x, y: 1, width, height, resolution: 1, runs: [width * height], startsWithOne: true })
const drawing = { ...NOTHING_DRAWN, regions: new Map([['colour', block(0, 1, 1)], ['a', block(0, 2, 2)], ['damaged', block(0, 1, 1)], ['elsewhere', block(0, 3, 3)]]) }

// The outline on image a covers places 3, 4, 6 and 7. CT skips the NaN: (3 + 4 + 7) / 3. MR takes
// the stored numbers of all four: (1003 + 1004 + 1006 + 1007) / 4 = 1005.
test.each([
  ['CT', { mean: 14 / 3, min: 3, max: 7, unit: 'HU' }],
  ['MR', { mean: 1005, min: 1003, max: 1007, unit: 'signal' }],
])('%s has its own unit for values, and the voxels and the uncertainty of the volume are counted', async (modality, signal) => {
  const inOneScale = instances.filter(({ sopInstanceUID }) => sopInstanceUID !== 'b')
  const { uncertainty, voxelCount, ...rest } = await lesionExtras(drawing, stackOf(instances), { modality, instances: inOneScale })
  expect(rest).toEqual({ signal })
  // Slice by slice, 4 voxels, one filled in between, and one are inside. Each is 1 x 2 x 5 mm.
  expect(voxelCount).toBeGreaterThanOrEqual(6)
  // Each voxel of so thin a lesion is expected in the inner shell, and one is 10 mm³, thus 0.01
  // cm³.
  expect(uncertainty!.innerShellCm3).toBeCloseTo(voxelCount / 100)
})

// The series holds two scales even when the lesion touches one slice, so converted values 3 and 4
// are used throughout.
test.each([{ uids: ['a'] }, { uids: ['b'] }, { uids: ['a', 'b'] }])('where slices are stored in scales of their own, a lesion has the same signal on each of them ($uids)', async ({ uids }) => {
  const lesion = { ...NOTHING_DRAWN, regions: new Map(uids.map((uid) => [uid, block(0, 2, 1)])) }
  const { signal } = await lesionExtras(lesion, stackOf(instances), { modality: 'MR', instances })
  expect(signal).toEqual({ mean: 3.5, min: 3, max: 4, unit: 'signal' })
})

test('a lesion too large for fine voxels has figures in true mm too', async () => {
  const large = { ...NOTHING_DRAWN, regions: new Map([['a', { ...block(300, 1000, 500), y: 300 }]]) }
  const { uncertainty } = await lesionExtras(large, stackOf(instances), { modality: 'CT', instances })
  const voxelPixels = 1000 / BODY_SIDE
  // The inner shell is taken as a seam one voxel wide along the outline of the single slice.
  const aroundPixels = 2 * (1000 + 500)
  // Each pixel is 1 x 2 mm, and each slice 5 mm high.
  const seamCm3 = (aroundPixels * voxelPixels * 1 * 2 * 5) / 1000
  expect(uncertainty!.innerShellCm3 / seamCm3).toBeCloseTo(1, 1)
})

test('without pixel spacing there are values and no figures in mm', async () => {
  const unknown = instances.map((each) => ({ ...each, pixelSpacing: undefined }))
  expect(await lesionExtras(drawing, stackOf(unknown), { modality: 'CT', instances: unknown })).toMatchObject({ uncertainty: null, voxelCount: 0, signal: { min: 3 } })
  expect(lesionDiameters(drawing, stackOf(unknown))).toBeUndefined()
  // The 2 x 2 block is measured between pixel middles, one step of 1 mm and one of 2 mm. The
  // height runs from the slice at 0 to the one at 15, plus one slice of 5 mm.
  expect(lesionDiameters(drawing, stackOf(instances))).toMatchObject({ majorMm: Math.hypot(1, 2), heightMm: 20 })
})
