import { expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { clipsOf } from './clips.ts'

function file(modality: string, numberOfFrames = 1) {
  const instance = { modality, numberOfFrames } as InstanceRecord
  return Array.from({ length: numberOfFrames }, () => ({ instance }))
}

it.each([
  ['each film by itself', [...file('US', 3), ...file('US', 2)], ['0+3', '3+2']],
  ['images between films together', [...file('US', 2), ...file('US'), ...file('US'), ...file('US', 2)], ['0+2', '2+2', '4+2']],
  ['all slices, however they are spread over files', [...file('CT'), ...file('CT'), ...file('CT', 3), ...file('CT', 2)], ['0+7']],
])('plays %s', (_, frames, expected) => {
  const clips = clipsOf(frames)
  expect(clips.every(({ first, total }, index) => index >= first && index < first + total)).toBe(true)
  expect([...new Set(clips.map(({ first, total }) => `${first}+${total}`))]).toEqual(expected)
})
