import { expect, test } from 'vitest'
import { pictureSize } from './picture-size.ts'

test.each([
  ['1080p', [3000, 2000], [1620, 1080]],
  ['1080p', [1000, 800], [1000, 800]],
  ['1080p', [1001, 801], [1000, 800]],
  ['1080p', [2160, 3840], [1080, 1920]],
  ['1080p', [1, 1], [2, 2]],
  ['4k', [3000, 2000], [3000, 2000]],
  ['viewport', [1024, 768], [1024, 768]],
  ['scale200', [1024, 768], [2048, 1536]],
  ['scale50', [600, 1000], [300, 500]],
  ['native', [1024, 768], [1024, 768]],
] as const)('%s of %j px is %j', (resolution, [width, height], [pictureWidth, pictureHeight]) => {
  expect(pictureSize({ width, height }, resolution)).toMatchObject({ width: pictureWidth, height: pictureHeight })
})

test.each([
  ['that just fits', 1.5, [683, 512]],
  ['four times as large', 6, [171, 128]],
  ['that is tiny', 0.01, [8192, 6144]],
])('pixel by pixel, an image %s gets as many as are shown', (_, pixelEdge, [width, height]) => {
  expect(pictureSize({ width: 1024, height: 768, pixelEdge }, 'native')).toMatchObject({ width, height })
})
