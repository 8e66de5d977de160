import type { Types } from '@cornerstonejs/core'
import { expect, it } from 'vitest'
import type { Voxels } from '#shared/images/voxel-type.ts'
import { gatherVoxels } from './gathered-voxels.ts'

const { signal } = new AbortController()

const image = (pixels: Voxels) => ({ getPixelData: () => pixels, minPixelValue: Math.min(...pixels) }) as Types.IImage

it.each([
  [[0, 1, 2, 3]],
  [[3, 2, 1, 0]],
  [[2, 0, 1, 4, 3]],
])('puts the images into the order %j', async (order) => {
  const gathering = gatherVoxels(order.length)
  for (const index of order) gathering.add(image(Int16Array.of(index, index)), index)
  expect([...(await gathering.finish({ order }, signal))]).toEqual(order.flatMap((index) => [index, index]))
})

it('leaves the place of a lost image blank', async () => {
  const gathering = gatherVoxels(3)
  gathering.add(image(Int16Array.of(-1000, 40)), 2)
  gathering.add(image(Int16Array.of(7, 9)), 0)
  expect(gathering.missing).toEqual(new Set([1]))
  expect(await gathering.finish({ order: [0, 1, 2] }, signal)).toEqual(Int16Array.of(7, 9, -1000, -1000, -1000, 40))
})

it('holds images of different types, but none of another size', async () => {
  const gathering = gatherVoxels(2)
  gathering.add(image(Uint16Array.of(40_000)), 0)
  gathering.add(image(Int16Array.of(-5)), 1)
  expect(await gathering.finish({ order: [1, 0] }, signal)).toEqual(Float32Array.of(-5, 40_000))
  expect(() => gathering.add(image(Int16Array.of(1, 2)), 1)).toThrow('geometry')
})
