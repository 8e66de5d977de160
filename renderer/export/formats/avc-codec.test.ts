import { expect, test } from 'vitest'
import { avcCodecString } from './avc-codec.ts'

test.each([
  [{ width: 500, height: 400, fps: 10 }, 'avc1.64001e'],
  [{ width: 1160, height: 914, fps: 10 }, 'avc1.640020'],
  [{ width: 1920, height: 1080, fps: 30 }, 'avc1.64002a'],
  [{ width: 3840, height: 2160, fps: 10 }, 'avc1.640033'],
  [{ width: 3840, height: 2160, fps: 30 }, 'avc1.640033'],
])('a player of %j needs %s', (shape, codec) => {
  expect(avcCodecString(shape)).toBe(codec)
})
