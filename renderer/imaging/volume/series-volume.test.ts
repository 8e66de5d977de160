import { cache } from '@cornerstonejs/core'
import { registerDefaultProviders } from '@cornerstonejs/metadata'
import { annotation } from '@cornerstonejs/tools'
import { afterEach, expect, it, vi } from 'vitest'
import { makeDicom, type Attributes } from '../../../tests/dicom/make-dicom.ts'
import { makeSeries } from '../../../tests/dicom/make-series.ts'
import { parseHeaderOfBytes } from '../../../workers/header-parse/parse-file.ts'
import { regionFigures } from '../annotations/figures.ts'
import { decodeFrame, type FrameTask } from '../decoding/decode-frame.ts'
import { isInColour, regionWithin } from '../measure/region-values.ts'
import { loadMprVolume, type MprVolumeLoadRequest, type SeriesVolume } from './series-volume.ts'

vi.mock('../engine/set-up.ts', () => ({ ensureImagingInitialized: async () => {} }))
// Node has no workers like those of a page, so frames are decoded in the test's own thread.
vi.mock('../decoding/decode-pool.ts', () => ({
  decodeBeside: async (kind: FrameTask, copyBytes: () => FrameTask) => decodeFrame({ ...kind, ...copyBytes() }),
}))
registerDefaultProviders()

const files = new Map<string, Uint8Array>()
vi.stubGlobal('vexa', { readFile: async (file: string) => new Uint8Array(files.get(file)!), hasFileGrown: async () => false })
vi.stubGlobal('navigator', {})
vi.stubGlobal('HTMLDivElement', EventTarget)

const held: SeriesVolume[] = []
afterEach(() => {
  for (const volume of held.splice(0)) volume.release()
})

const SLICES = 11
let lastSeries = 0

/** Slices whose value is ten times their height in mm, and which lie a pixel further to the back for each 4 mm. */
function seriesOf(more: Attributes = {}, damaged: readonly number[] = [], heightOf = (slice: number) => slice * 4): Pick<MprVolumeLoadRequest, 'seriesInstanceUID' | 'instances'> {
  const SeriesNumber = ++lastSeries
  const images = makeSeries({ slices: SLICES, spacing: 4 }, { Rows: 4, Columns: 4, SeriesNumber, ...more })
  const instances = images.map((attributes, slice) => {
    const file = `/${SeriesNumber}/${slice}`
    const height = heightOf(slice)
    const whole = makeDicom({ ...attributes, ImagePositionPatient: [0, height / 4, height] }, { pixel: (_x, _y, _frame, sample) => Math.round(height * 10) + sample * 9 })
    files.set(file, damaged.includes(slice) ? whole.subarray(0, -8) : whole)
    return parseHeaderOfBytes(file, whole).instance!
  })
  return { seriesInstanceUID: instances[0]!.seriesInstanceUID!, instances }
}

async function load(request: MprVolumeLoadRequest): Promise<SeriesVolume> {
  const volume = await loadMprVolume(request)
  held.push(volume)
  return volume
}

it('tells how many images are missing in a volume, and whether white stands for its lowest values', async () => {
  const tells = ({ unreadableImages, isInverted }: SeriesVolume) => [unreadableImages, isInverted]
  expect(tells(await load(seriesOf({}, [5])))).toEqual([1, false])
  expect(tells(await load(seriesOf({ PhotometricInterpretation: 'MONOCHROME1' })))).toEqual([0, true])
})

it('makes slices that are black, and as inverted as the images, where white stands for the lowest values', async () => {
  const series = seriesOf({ PhotometricInterpretation: 'MONOCHROME1' }, [0])
  for (const correctGantryTilt of [false, true]) {
    const { slices, volumeId } = await load({ ...series, correctGantryTilt })
    expect(slices[0]![0]).toBe(400)
    expect(cache.getVolume(volumeId)!.imageIds.map((imageId) => cache.getImage(imageId)!.invert)).not.toContain(false)
  }
})

it('knows on planes of a series in colour that a region has no single value', async () => {
  const outline = [[0, 5, 10], [3, 5, 10], [3, 5, 30], [0, 5, 30]] as const
  const isColoured = async (more: Attributes) => isInColour(regionWithin(outline, (await load(seriesOf(more))).volumeId)!)
  expect([await isColoured({}), await isColoured({ SamplesPerPixel: 3, BitsAllocated: 8 })]).toEqual([false, true])
})

it('makes another volume once further images were found, also while the first is still shown, and measures a region anew', async () => {
  const { instances, ...series } = seriesOf()
  const data = { handles: { points: [[0, 5, 9], [3, 5, 9], [0, 5, 31], [3, 5, 31]] } }
  const measured = async (found: typeof instances) => {
    const { volumeId: volumeSpace } = await load({ ...series, instances: found })
    annotation.state.removeAnnotation('region')
    annotation.state.addAnnotation({ annotationUID: 'region', data, metadata: { toolName: 'RectangleROI', volumeSpace } } as never, 'patient')
    const { min, max } = regionFigures(data as never)!
    return [min, max]
  }
  expect([await measured(instances.filter((_, slice) => slice % 2 === 0)), await measured(instances)]).toEqual([[160, 240], [120, 280]])
})

it('keeps what was drawn on the planes of a series that turns out to have phases', async () => {
  const spaceOf = async (request: MprVolumeLoadRequest) => cache.getVolume((await load(request)).volumeId)!.metadata.FrameOfReferenceUID
  const [{ seriesInstanceUID, instances }, { instances: next }] = [seriesOf(), seriesOf()]
  const phase = (number: number) => `${seriesInstanceUID}:phase:${number}`
  // One image of the next phase was known first.
  const found = await spaceOf({ seriesInstanceUID, instances: [next[0]!, ...instances.slice(1, 8)] })
  const better = instances.map((image) => ({ ...image, filePath: `${image.filePath}-again` }))
  for (const image of instances) files.set(`${image.filePath}-again`, files.get(image.filePath)!)
  expect(await Promise.all([
    spaceOf({ seriesInstanceUID: phase(2), instances }), spaceOf({ seriesInstanceUID: phase(1), instances: next }), spaceOf({ seriesInstanceUID: phase(2), instances: better }),
  ])).toEqual([found, expect.not.stringContaining(found), found])
})

it('tells the window of its middle slice, or of the next one that can be read', async () => {
  // The slices have windows that end with their own value.
  const middleOf = async (damaged: readonly number[]) => (await load(seriesOf({ Modality: 'MR' }, damaged))).middle
  expect([await middleOf([]), await middleOf([5])]).toEqual([200, 160].map((upper) => expect.objectContaining({ range: { lower: 0, upper }, isCt: false })))
})

it('makes the same volume of a series of which only a DICOMDIR has told so far', async () => {
  const { seriesInstanceUID, instances } = seriesOf()
  const { grid } = await load({ seriesInstanceUID, instances })
  const unread = instances.map(({ filePath, hasPixelData }) => ({ filePath, seriesInstanceUID, hasPixelData, isUnread: true }) as const)
  expect((await load({ seriesInstanceUID: `${seriesInstanceUID}.unread`, instances: unread })).grid).toEqual(grid)
})

it('makes no volume of which more than one image in ten would be missing', async () => {
  await expect(load(seriesOf({}, [5, 6]))).rejects.toThrow('bytes')
})

it('gives nobody a volume with its tilt corrected who has asked for the plain one, nor the other way round', async () => {
  const series = seriesOf()
  const [plain, corrected, again] = [await load(series), await load({ ...series, correctGantryTilt: true }), await load(series)]
  expect([plain, corrected, again].map(({ grid, tiltCorrection }) => [grid.rows, tiltCorrection.applied])).toEqual([[4, false], [4 + SLICES - 1, true], [4, false]])
})

it('writes an own volume from the images alone, its tilt corrected or not', async () => {
  const series = seriesOf({}, [5])
  const [shared, own, corrected, correctedOwn] = [
    await load(series), await load({ ...series, voxels: 'own' }),
    await load({ ...series, correctGantryTilt: true }), await load({ ...series, correctGantryTilt: true, voxels: 'own' }),
  ]
  const told = ({ grid, slices, unreadableImages, tiltCorrection }: SeriesVolume) => ({ grid, slices: slices.map((slice) => [...slice]), unreadableImages, tiltCorrection })
  expect(told(own)).toEqual(told(shared))
  expect(told(correctedOwn)).toEqual(told(corrected))
  expect([...own.voxels!]).toEqual(own.slices.flatMap((slice) => [...slice]))
})

it.each<[string, (slice: number) => number]>([
  ['follow each other evenly', (slice) => slice * 4],
  ['have rounded positions', (slice) => Math.round(slice * 40.4) / 10],
  ['lie further and further apart', (slice) => slice * 4 + Math.max(0, slice - 5) * 0.38],
  ['lie now closer, now wider', (slice) => slice * 4 + [0, 0.15, -0.1][slice % 3]!],
])('has everything at its true height, where slices %s', async (_, heightOf) => {
  const series = seriesOf({}, [], heightOf)
  for (const voxels of ['shared', 'own'] as const) {
    for (const correctGantryTilt of [false, true]) {
      const { grid, slices, tiltCorrection } = await load({ ...series, voxels, correctGantryTilt })
      expect([tiltCorrection.applied, grid.slices]).toEqual([correctGantryTilt, SLICES])
      for (const [slice, pixels] of slices.entries()) expect(Math.abs(Math.max(...pixels) / 10 - slice * grid.spacing[2])).toBeLessThanOrEqual(0.1)
    }
  }
})

it('blends no tissue with the blank place of an unreadable image', async () => {
  const { slices, unreadableImages } = await load(seriesOf({}, [7], (slice) => 100 + slice * 4 + Math.max(0, slice - 5) * 0.38))
  const blank = slices.filter((pixels) => Math.max(...pixels) === 1000)
  expect([unreadableImages, blank.length, slices.every((pixels) => new Set(pixels).size === 1)]).toEqual([1, 2, true])
})
