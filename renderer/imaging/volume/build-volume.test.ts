/** Tests who owns the voxels, on the toolkit's own cache. */
import { cache, Enums, imageLoader, utilities } from '@cornerstonejs/core'
import { beforeEach, expect, it, vi } from 'vitest'
import type { VolumeImage } from '../voxels/volume-images.ts'
import { buildFromImages } from './build-volume.ts'
import { growVolume } from './growing-volume.ts'
import { dropVolume } from './toolkit-volume.ts'

vi.stubGlobal('navigator', {})

const { signal } = new AbortController()

/** Each image has two pixels. The last slice comes first. */
const PIXELS = [[30, 31], [20, 21], [10, 11]]

let images: VolumeImage[]

const setHeader = (imageId: string, header: object | undefined) => {
  for (const type of [Enums.MetadataModules.INSTANCE, Enums.MetadataModules.GENERAL_SERIES]) {
    utilities.genericMetadataProvider.addRaw(imageId, { type, metadata: header as never })
  }
}

beforeEach(() => {
  cache.purgeCache()
  images = PIXELS.map((pixels, index) => {
    const imageId = `test:${index}`
    const ipp = [0, 0, 2 - index] as const
    const direction = [1, 0, 0, 0, 1, 0] as never
    const image = imageLoader.createAndCacheLocalImage(imageId, { scalarData: Uint8Array.from(pixels), dimensions: [2, 1], spacing: [1, 1], origin: [...ipp], direction })
    setHeader(imageId, { modality: 'CT' })
    return { imageId, image, geometry: { ipp, iop: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1], rows: 1, columns: 2 } }
  })
})

const pixelsOfImages = () => images.map(({ imageId }) => [...cache.getImage(imageId)!.getPixelData()])
const named = (volumeId: string) => ({ volumeId, space: 'patient' })
const voxelsOf = (volumeId: string) => [0, 1, 2].map((slice) => cache.getVolume(volumeId)!.voxelManager!.getAtIJK(0, 0, slice))

it('a shared volume is made of the images, which outlive it unchanged', async () => {
  const { slices } = await buildFromImages({ ...named('shared'), images, signal })
  expect([slices.map(([first]) => first), voxelsOf('shared')]).toEqual([[10, 20, 30], [10, 20, 30]])
  expect(slices[0]).toBe(cache.getImage('test:2')!.getPixelData())
  expect(() => cache.removeImageLoadObject('test:1')).toThrow()
  dropVolume('shared')
  expect([cache.getVolume('shared'), pixelsOfImages()]).toEqual([undefined, PIXELS])
})

it('an image whose source was closed goes with the last volume that needed it', async () => {
  for (const volumeId of ['first', 'next']) await buildFromImages({ ...named(volumeId), images, signal })
  setHeader('test:1', undefined)
  dropVolume('first')
  expect(cache.isLoaded('test:1')).toBe(true)
  dropVolume('next')
  expect(images.map(({ imageId }) => cache.isLoaded(imageId))).toEqual([true, false, true])
})

it('leaves the place of an unreadable image blank, and the others in theirs', async () => {
  const damaged = images.map((each, index) => (index === 1 ? { ...each, image: undefined } : each))
  await buildFromImages({ ...named('shared'), images: damaged, signal })
  expect(voxelsOf('shared')).toEqual([10, 10, 30])
  dropVolume('shared')
  expect(cache.getImage('shared_slice_1')).toBeUndefined()
})

it('completes the volume that was shown while its images arrived, also around one that never came', async () => {
  const growing = growVolume(named('grown'), images.map((each, index) => (index === 1 ? each : { ...each, image: undefined })))!
  const shown = cache.getVolume('grown')
  growing.add(images[0]!.image!)
  expect(growing.slices.map((slice) => slice[0])).toEqual([undefined, 20, 30])
  await buildFromImages({ ...named('grown'), images: images.with(2, { ...images[2]!, image: undefined }), signal })
  expect([cache.getVolume('grown') === shown, voxelsOf('grown')]).toEqual([true, [20, 20, 30]])
  dropVolume('grown')
  expect([cache.getVolume('grown'), pixelsOfImages()]).toEqual([undefined, PIXELS])
})

it.each<[string, (slice: number) => Partial<VolumeImage['geometry']>]>([
  ['irregular_spacing', (slice) => ({ ipp: [0, 0, slice > 20 ? slice + 3 : slice] })],
  ['duplicate_positions', (slice) => ({ ipp: [0, 0, Math.floor(slice / 2)] })],
  ['inconsistent_geometry', (slice) => ({ ipp: [0, 0, slice], pixelSpacing: slice > 20 ? [2, 2] : [1, 1] })],
])('says why the frames of a file make no volume: %s', async (code, lie) => {
  const frames = Array.from({ length: 40 }, (_, slice) => ({ ...images[0]!, geometry: { ...images[0]!.geometry, ...lie(slice) } }))
  await expect(buildFromImages({ ...named('none'), images: frames, signal })).rejects.toMatchObject({ code })
})
