import { expect, test } from 'vitest'
import { CINE_FPS_MAX, statedFpsOf } from './cine-rate.ts'

test.each([
  ['the rate meant for display', { RecommendedDisplayFrameRate: '12', CineRate: 25, FrameTime: 40 }, 12],
  ['a rate of 0 says nothing', { RecommendedDisplayFrameRate: 0, CineRate: '25' }, 25],
  ['the time of a frame', { FrameTime: '33.33' }, 30],
  ['the times of all frames, of which the first waits for nothing', { FrameTimeVector: ['0', '50', '50'] }, 20],
  ['faster than any display', { FrameTime: 0.1 }, CINE_FPS_MAX],
  ['nothing', undefined, undefined],
])('%s', (_, header, fps) => {
  expect(statedFpsOf(header)).toBe(fps)
})
