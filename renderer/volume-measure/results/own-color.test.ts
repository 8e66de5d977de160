import { expect, test, vi } from 'vitest'
import { image, installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { activeLesion, VOLUME_RESULT_COLORS } from '../../lesions/index.ts'
import { allCells, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { chooseMethod } from '../panel/choose-method.ts'
import { allSaved, resultsOfStudy } from './study-results.ts'

test('lesions of two dates have colours of their own, and none that a saved one has', async () => {
  const saved = { ...savedLesion('a', 'Lesion 1'), color: VOLUME_RESULT_COLORS[0] }
  installHost({ volumeMeasure: {
    load: async (study) => ({ remember: true, results: study === 'earlier' ? [saved] : [], notice: null }),
    apply: async () => ({ ok: true, remember: true, results: [] }),
  } })
  resultsOfStudy('earlier')
  await vi.waitFor(() => expect(allSaved()).toHaveLength(1))
  scanSession.setState({ index: buildDicomIndex([image('march', 1, { studyInstanceUID: 'march' }), image('may', 1, { studyInstanceUID: 'may' })]) })
  fillSlots(['march', 'may'])
  for (const cell of allCells()) chooseMethod(cell, 'slice')
  expect(allCells().map(({ lesions }) => activeLesion(lesions.getState()).color)).toEqual(VOLUME_RESULT_COLORS.slice(1, 3))
})
