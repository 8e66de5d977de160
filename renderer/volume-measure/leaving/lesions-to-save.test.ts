/*
 * Checks when leaving unsaved lesions asks the user, and what discarding, saving or clearing all
 * data does to that question. The host is a stub whose `load` and `apply` decide what is stored.
 * The tests work on shared stores of the modules, so those that call `followLesions` also stop it
 * at the end, or its subscriptions would live on in the next test.
 */
import { expect, test, vi } from 'vitest'
import { image, installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { addLesion, changeLesion, NOTHING_DRAWN } from '../../lesions/index.ts'
import { discardAndLeave, leaveWindow, pendingLeave, saveAndLeave, takeWorkBack } from '../../leaving/index.ts'
import { allCells, goHome, noteLocalDataCleared, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { measuredSeriesOf } from '../measured/measured-cell.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { followLesions } from './follow-lesions.ts'
import { leaveLesions } from './lesions-to-save.tsx'
import { isLeaveDirty } from './unsaved-in.ts'

/**
 * A single mark is enough to make a lesion count as work that can be lost.
 */
const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }

test('a lesion that has been deleted elsewhere is asked about once', () => {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  const cell = measuredCell()
  // The lesion and its saved record share one `drawing`, so no edit makes it unsaved. What matters
  // is that the host's list has no record for it.
  cell.lesions.setState(({ lesions: [lesion] }) => ({
    lesions: [{ ...lesion!, drawing, saved: { record: savedLesion('a'), drawing } }],
  }))
  leaveLesions({ cells: [cell], scope: 'all' }, () => {})
  expect(pendingLeave.getState().leave).not.toBeNull()
  discardAndLeave()
  // After discarding, the cell must count as settled, otherwise the next attempt to leave would
  // ask again.
  expect(isLeaveDirty([cell])).toBe(false)
})

const isAsking = () => pendingLeave.getState().leave !== null

test('whoever leaves the study is asked about each lesion, not only about the one that he works on', () => {
  installHost({ holdWork: async () => {}, volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  scanSession.setState({ index: buildDicomIndex([image('one', 1, { studyInstanceUID: 'left' })]) })
  fillSlots(['one'])
  // This registers the lesions with the leaving code, and without it `goHome` would have nothing
  // to ask about.
  const stop = followLesions()
  const [{ lesions }] = allCells() as [ReturnType<typeof allCells>[number]]
  // The mark is set on the active lesion before another one is added, so the unsaved work is not
  // in the newest lesion.
  lesions.setState((list) => addLesion(changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing })), 'active'))
  goHome()
  // While the question is open, the cell must still be there. Only the answer lets `goHome` go on
  // and empty the grid.
  expect([isAsking(), allCells().length]).toEqual([true, 1])
  discardAndLeave()
  expect([isAsking(), allCells().length]).toEqual([false, 0])
  stop()
})

test('once the user has deleted all data in another window, he can no longer save lesions of it', () => {
  installHost({ holdWork: async () => {}, volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  scanSession.setState({ index: buildDicomIndex([image('one', 1, { studyInstanceUID: 'left' })]) })
  fillSlots(['one'])
  const stop = followLesions()
  allCells()[0]!.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing })))
  goHome()
  // The question has to be open first, or the check after clearing would pass without proving
  // anything.
  expect(isAsking()).toBe(true)
  noteLocalDataCleared()
  expect(isAsking()).toBe(false)
  stop()
})

test('where nothing is to be stored, what was saved on screen is not asked about, and "Save" stores nothing', async () => {
  // Collects the type of each operation that reaches the host. It has to stay empty to the end,
  // even though the user saves.
  const written: string[] = []
  installHost({
    holdWork: async () => {},
    volumeMeasure: {
      load: async () => ({ remember: false, results: [], notice: null }),
      async apply(_, op) {
        written.push(op.type)
        return { ok: true, remember: false, results: [] }
      },
    },
  })
  // Two parallel images one unit apart, with a pixel spacing of 1, give the series the geometry
  // that a volume needs.
  scanSession.setState({ scanStatus: 'done', index: buildDicomIndex([1, 2].map((n) => image('private', n, {
    studyInstanceUID: 'private', imagePositionPatient: [0, 0, n], imageOrientationPatient: [1, 0, 0, 0, 1, 0], pixelSpacing: [1, 1], rows: 9, columns: 9,
  }))) })
  fillSlots(['private'])
  const stop = followLesions()
  const [cell] = allCells() as [ReturnType<typeof allCells>[number]]
  const { state } = resultsOfStudy(measuredSeriesOf(cell.listed.getState()).studyInstanceUID)
  // `load` answers asynchronously, so the test waits until the store knows that nothing is to be
  // remembered before it draws.
  await vi.waitFor(() => expect(state.getState().remember).toBe(false))
  // Two perpendicular diameters of 4 and 2 and marks on the first and last image make a complete
  // lesion, which can be saved, unlike the single mark in `drawing`.
  const outlined = { ...NOTHING_DRAWN, lines: { a: { image: 'private.1', from: [0, 0], to: [4, 0] }, b: { image: 'private.1', from: [0, 0], to: [0, 2] } }, marks: { first: 'private.1', last: 'private.2' } } as const
  cell.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing: outlined })))
  // Counts how often the window was really allowed to close: 0 while the question is open, 1 after
  // saving, 2 after the second attempt.
  let closed = 0
  leaveWindow(() => closed++)
  expect([isAsking(), closed]).toEqual([true, 0])
  await saveAndLeave()
  // The result is now in the store of the study, though `apply` was never called for it.
  expect([isAsking(), closed, state.getState().results.length]).toEqual([false, 1, 1])
  takeWorkBack()
  leaveWindow(() => closed++)
  // The second attempt closes at once, because the lesion saved on screen no longer counts as
  // unsaved.
  expect([isAsking(), closed, written]).toEqual([false, 2, []])
  stop()
})
