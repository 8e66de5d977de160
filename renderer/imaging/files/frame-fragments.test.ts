import { expect, it } from 'vitest'
import { joinFragments } from './frame-fragments.ts'

const buffer = (...bytes: number[]) => new Uint8Array(bytes).buffer
const [first, rest, second] = [buffer(0xff, 0xd8, 0xff, 0xe0), buffer(1, 2), buffer(0xff, 0xd8, 0xff, 0xdb)]

it('finds the frames again among fragments that were taken for frames', () => {
  expect(joinFragments([[first], [rest], [second], [rest]], 2)).toEqual([[first, rest], [second, rest]])
})

it.each([
  ['their number fits', [[rest], [rest]], 2],
  ['the markers do not tell', [[first], [rest], [rest]], 2],
])('leaves the frames as they are where %s', (_, frames, count) => {
  expect(joinFragments(frames, count)).toBe(frames)
})
