import { expect, it } from 'vitest'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { heldIndex } from './held-index.ts'

/** An index of series that are named by their study and their number, such as "a2". Study a is the newest. */
const indexOf = (names: string, phases: readonly string[] = []) =>
  buildDicomIndex(names.split(' ').flatMap((name) => (phases.includes(name) ? [0, 1, 2, 3] : [0]).map((at) => ({
    filePath: `${name}/${at}`, studyInstanceUID: name[0]!, studyDate: String(20240199 - name.charCodeAt(0)), seriesInstanceUID: name,
    seriesNumber: Number(name[1]), hasPixelData: true, imagePositionPatient: [0, 0, at >> 1] as const, imageOrientationPatient: [1, 0, 0, 0, 1, 0] as const,
    ...(phases.includes(name) && { triggerTime: at % 2 }),
  }))))
const namesIn = ({ patients }: ReturnType<typeof indexOf>) =>
  patients.flatMap(({ studies }) => studies.flatMap(({ series }) => series.map(({ seriesInstanceUID }) => seriesInstanceUID))).join(' ')

it.each([
  ['new series follow those of their study', 'b2 b4', 'b1 b2 b3 b4', [], 'b2 b4 b1 b3'],
  ['new studies follow those that are there', 'b2', 'a1 b1 b2', [], 'b2 b1 a1'],
  ['phases take the place of their series', 'b1 b2', 'b1 b2 b3', ['b1'], 'b1:phase:1 b1:phase:2 b2 b3'],
  ['what is gone leaves no gap', 'b1 b2 b3', 'b1 b3', [], 'b1 b3'],
])('%s', (_, shown, now, phases, expected) => {
  expect(namesIn(heldIndex(indexOf(shown), indexOf(now, phases)))).toBe(expected)
})
