import { BaseVolumeViewport } from '@cornerstonejs/core'
import { expect, it, vi } from 'vitest'
import { noteVolume, voxelsBeneath, type Annotation } from './annotations.ts'

let planes: readonly BaseVolumeViewport[]
vi.mock('@cornerstonejs/core', async (original) => ({ ...(await original<object>()), getRenderingEngines: () => [{ getViewports: () => planes }] }))

const planeThrough = (volumeId: string) =>
  Object.assign(Object.create(BaseVolumeViewport.prototype) as BaseVolumeViewport, { getVolumeId: () => volumeId, getFrameOfReferenceUID: () => 'series' })

it('measures a drawing in the volume that it was drawn on, though another cell shows fewer images, and in the latest once that has gone', () => {
  const [some, more, all] = ['some', 'more', 'all'].map(planeThrough)
  const drawing = { metadata: {}, data: {} } as Annotation
  noteVolume(drawing, more)
  const measuredIn = [[some!, more!], [some!, all!]].map((shown) => {
    planes = shown
    return voxelsBeneath(drawing)
  })
  expect(measuredIn).toEqual(['more', 'all'])
})
