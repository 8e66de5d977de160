import { expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { clipsOf, slicesPlayedWith } from './clips.ts'

let files = 0

function file(modality: string, numberOfFrames = 1, numberInConcatenation?: number) {
  const instance = { filePath: `/${++files}`, modality, numberOfFrames, numberInConcatenation } as InstanceRecord
  return Array.from({ length: numberOfFrames }, () => ({ instance }))
}

it.each([
  ['each film by itself', [...file('US', 3), ...file('US', 2)], ['0+3', '3+2']],
  ['a film that was cut into two files as one', [...file('XA', 2), ...file('XA', 3, 1), ...file('XA', 2, 2)], ['0+2', '2+5']],
  ['images between films together', [...file('US', 2), ...file('US'), ...file('US'), ...file('US', 2)], ['0+2', '2+2', '4+2']],
  ['all slices, however they are spread over files', [...file('CT'), ...file('CT'), ...file('CT', 3), ...file('CT', 2)], ['0+7']],
])('plays %s', (_, frames, expected) => {
  const clips = clipsOf(frames)
  expect(clips.every(({ first, total }, index) => index >= first && index < first + total)).toBe(true)
  expect([...new Set(clips.map(({ first, total }) => `${first}+${total}`))]).toEqual(expected)
})

it('plays a film that was copied in part from its last image on anew, and not into the next film', () => {
  const frames = [...file('US', 2), ...file('US', 4), ...file('US', 2)].map((frame, at) => ({ ...frame, imageId: String(at) }))
  expect(slicesPlayedWith(4, { frames, broken: new Set(['4', '5']) })).toEqual([3, 4])
})

it('goes on from a still image to the next film, and from the last one to the first', () => {
  const frames = [...file('US'), ...file('US', 2), ...file('US')].map((frame, at) => ({ ...frame, imageId: String(at) }))
  expect([1, 2, 4].map((slice) => slicesPlayedWith(slice, { frames, broken: new Set() }))).toEqual([[2, 3], [2, 3], [2, 3]])
})
