import { cache, type Types } from '@cornerstonejs/core'
import { registerDefaultProviders, utilities } from '@cornerstonejs/metadata'
import { expect, it } from 'vitest'
import { createStore } from 'zustand/vanilla'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { makeDicom } from '../../../tests/dicom/make-dicom.ts'
import { candidatesIn, candidatesOf } from '../loading/spokesmen.ts'
import { idsOf, stackFramesOf } from '../loading/stack-frames.ts'
import { NOTHING_SHOWN, type CellState } from '../state/cell-state.ts'
import { createCellLook, forNextPhase } from './cell-look.ts'

registerDefaultProviders()

const range = (upper: number) => ({ lower: 0, upper })
const shown = (own: number, chosen: number, plane?: number) => ({
  ...NOTHING_SHOWN,
  presentation: { range: range(own) },
  chosenWindow: { range: range(chosen), from: 'middle', isStored: false, isGuess: false },
  planeChoice: plane === undefined ? null : { plane: 'sagittal', view: { range: range(plane), middle: [7, 7, 7] } },
}) as unknown as CellState

it.each<[name: string, before: CellState, isPhaseOfTime: boolean, isGuess: boolean, planeUpTo: number | undefined]>([
  ['one window for all times', shown(80, 80), true, false, undefined],
  ['a new one for another b-value', shown(80, 80), false, true, undefined],
  ['that of its own phase on a plane', shown(80, 80, 80), true, false, undefined],
  ['the one that the user has set on a plane', shown(50, 80, 50), false, true, 50],
])('gives the next phase %s', (_, before, isPhaseOfTime, isGuess, planeUpTo) => {
  const { presentation, chosenWindow, planeChoice } = forNextPhase(before, isPhaseOfTime)
  expect([presentation, chosenWindow?.isGuess, planeChoice?.view?.range?.upper]).toEqual([before.presentation, isGuess, planeUpTo])
  expect(planeChoice?.view?.middle).toBe(before.planeChoice?.view?.middle)
})

it('takes the window of all times from the phase in the middle, and that of each b-value from itself', () => {
  const spokesmen = (more: (phase: number) => Partial<InstanceRecord>) => {
    const records = Array.from({ length: 15 }, (_, at): InstanceRecord => ({
      filePath: `/${Math.floor(at / 5) + 1}.${at % 5}`, studyInstanceUID: 'study', seriesInstanceUID: 'series', modality: 'MR', hasPixelData: true,
      instanceNumber: at, imagePositionPatient: [0, 0, at % 5], imageOrientationPatient: [1, 0, 0, 0, 1, 0], ...more(Math.floor(at / 5)),
    }))
    const [patient] = buildDicomIndex(records).patients
    const [study] = patient!.studies
    return study!.series.map((series) => [...new Set([...candidatesIn({ patient: patient!, study: study!, series }).values()].flatMap((frames) => frames.map(({ instance }) => instance.filePath)))].join())
  }
  expect(spokesmen((phase) => ({ temporalPositionIdentifier: phase }))).toEqual(['/2.2', '/2.2', '/2.2'])
  expect(spokesmen((phase) => ({ diffusionBValue: phase }))).toEqual(['/1.2', '/2.2', '/3.2'])
})

/** The widths that the slices of a body state, from head to toes. The bladder lies in the middle. */
const BODY = [1, 12, 12, 4, 2, 4, 4, 4, 40, 2, 2, 1, 1, 1, 1, 1, 1]

it.each<[name: string, modality: string, isPhaseOfTime: boolean, stated: readonly (number | undefined)[], upper: number]>([
  ['a CT: that of the first', 'CT', false, BODY, 1],
  ['an MR: its own', 'MR', false, BODY, 1],
  ['an MR before contrast: that of the middle', 'MR', true, BODY, 40],
  ['a PET: one that suits the liver', 'PT', false, BODY, 4],
  ['a PET whose files agree: theirs', 'PT', false, BODY.map(() => 30), 30],
  ['a PET whose last files cannot be read: what the others tell', 'PT', false, BODY.map((width, at) => (at < 12 ? width : undefined)), 4],
])('opens with the right window where each file states its own. %s', async (name, modality, isPhaseOfTime, stated, upper) => {
  const instances = stated.map((_, at): InstanceRecord => ({
    filePath: `/${name} ${at}`, modality, hasPixelData: true, instanceNumber: at, imagePositionPatient: [0, 0, -at], imageOrientationPatient: [1, 0, 0, 0, 1, 0],
  }))
  const ids = idsOf(stackFramesOf(instances))
  const read = async (imageId: string) => {
    const WindowWidth = stated[ids.indexOf(imageId)]
    if (!WindowWidth || cache.getImage(imageId)) return
    await utilities.addDicomPart10Instance(imageId, new Uint8Array(makeDicom({ Modality: modality, WindowCenter: WindowWidth / 2, WindowWidth })))
    await cache.putImageLoadObject(imageId, { promise: Promise.resolve({ imageId, sizeInBytes: 1, color: false } as Types.IImage) })
  }
  const look = createCellLook({
    viewportId: name, state: createStore(() => NOTHING_SHOWN), candidates: () => candidatesOf(instances), isPhaseOfTime: () => isPhaseOfTime, isGrowing: () => false,
    read: ({ imageId }) => read(imageId),
  })
  await read(ids[0]!)
  await look.prepare(ids[0]!)
  expect(look.firstRange(ids[0]!)).toEqual(range(upper))
})

it('resets a phase that is still coming, and has no view yet', () => {
  const state = createStore(() => shown(50, 80))
  createCellLook({ viewportId: 'none', state, candidates: () => new Map(), isPhaseOfTime: () => true, isGrowing: () => false, read: async () => {} }).reset()
  expect(state.getState().presentation?.range).toEqual(range(80))
})
