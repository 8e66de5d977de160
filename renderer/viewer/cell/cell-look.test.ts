import { expect, it } from 'vitest'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { spokesmenIn } from '../loading/spokesmen.ts'
import { NOTHING_SHOWN, type CellState } from '../state/cell-state.ts'
import { forNextPhase } from './cell-look.ts'

const range = (upper: number) => ({ lower: 0, upper })
const shown = (own: number, chosen: number, plane?: number) => ({
  ...NOTHING_SHOWN,
  presentation: { range: range(own) },
  chosenWindow: { range: range(chosen), from: 'middle', isStored: false, isGuess: false },
  planeChoice: plane === undefined ? null : { plane: 'sagittal', view: { range: range(plane), slice: 7 } },
}) as unknown as CellState

it.each<[name: string, before: CellState, isPhaseOfTime: boolean, isGuess: boolean, planeUpTo: number | undefined]>([
  ['one window for all times', shown(80, 80), true, false, undefined],
  ['a new one for another b-value', shown(80, 80), false, true, undefined],
  ['that of its own phase on a plane', shown(80, 80, 80), true, false, undefined],
  ['the one that the user has set on a plane', shown(50, 80, 50), false, true, 50],
])('gives the next phase %s', (_, before, isPhaseOfTime, isGuess, planeUpTo) => {
  const { presentation, chosenWindow, planeChoice } = forNextPhase(before, isPhaseOfTime)
  expect([presentation, chosenWindow?.isGuess, planeChoice?.view?.range?.upper]).toEqual([before.presentation, isGuess, planeUpTo])
  expect(planeChoice?.view?.slice).toBe(before.planeChoice?.view?.slice)
})

it('takes the window of all times from the phase in the middle, and that of each b-value from itself', () => {
  const spokesmen = (more: (phase: number) => Partial<InstanceRecord>) => {
    const records = Array.from({ length: 15 }, (_, at): InstanceRecord => ({
      filePath: `/${Math.floor(at / 5) + 1}.${at % 5}`, studyInstanceUID: 'study', seriesInstanceUID: 'series', modality: 'MR', hasPixelData: true,
      instanceNumber: at, imagePositionPatient: [0, 0, at % 5], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...more(Math.floor(at / 5)),
    }))
    const [patient] = buildDicomIndex(records).patients
    const [study] = patient!.studies
    return study!.series.map((series) => [...new Set([...spokesmenIn({ patient: patient!, study: study!, series }).values()].map(({ instance }) => instance.filePath))].join())
  }
  expect(spokesmen((phase) => ({ temporalPositionIdentifier: phase }))).toEqual(['/2.2', '/2.2', '/2.2'])
  expect(spokesmen((phase) => ({ diffusionBValue: phase }))).toEqual(['/1.2', '/2.2', '/3.2'])
})
