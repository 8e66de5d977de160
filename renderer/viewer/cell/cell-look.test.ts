import { cache, type Types } from '@cornerstonejs/core'
import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { spokesmenIn } from '../loading/spokesmen.ts'
import type { StackFrame } from '../loading/stack-frames.ts'
import { NOTHING_SHOWN, type CellState } from '../state/cell-state.ts'
import { createCellLook, forNextPhase } from './cell-look.ts'

registerDefaultProviders()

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

it.each<[name: string, Modality: string, isPhaseOfTime: boolean, windowOf: 'first' | 'middle']>([
  ['a CT', 'CT', false, 'first'],
  ['an MR', 'MR', false, 'first'],
  ['an MR before contrast', 'MR', true, 'middle'],
  ['a PET', 'PT', false, 'middle'],
])('opens the first slice of %s in the right window where each file states its own', async (name, Modality, isPhaseOfTime, windowOf) => {
  const ids = { first: `${name} first`, middle: `${name} middle` }
  for (const [id, WindowWidth] of [[ids.first, 100], [ids.middle, 200]] as const) {
    await utilities.addDicomPart10Instance(id, new Uint8Array(makeDicom({ Modality, WindowCenter: WindowWidth / 2, WindowWidth })))
    await cache.putImageLoadObject(id, { promise: Promise.resolve({ imageId: id, sizeInBytes: 1, color: false } as Types.IImage) })
  }
  const spokesmen = new Map(Object.values(ids).map((id) => [id, { imageId: ids.middle } as StackFrame]))
  const look = createCellLook({
    viewportId: name, state: createStore(() => NOTHING_SHOWN), spokesmen: () => spokesmen, isPhaseOfTime: () => isPhaseOfTime, isGrowing: () => false, read: async () => {},
  })
  expect(look.firstRange(ids.first)).toEqual(range(windowOf === 'first' ? 100 : 200))
})
