import { expect, test } from 'vitest'
import { image, installHost } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { measuredCell } from '../../../tests/measured-cell.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { addLesion, changeLesion, NOTHING_DRAWN } from '../../lesions/index.ts'
import { cancelLeave, discardAndLeave, leaveWindow, pendingLeave, saveAndLeave } from '../../leaving/index.ts'
import { allCells, goHome, noteLocalDataCleared, scanSession } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { followLesions } from './follow-lesions.ts'
import { leaveLesions } from './lesions-to-save.tsx'
import { isLeaveDirty } from './unsaved-in.ts'

const drawing = { ...NOTHING_DRAWN, marks: { first: '1' } }

test('a lesion that has been deleted elsewhere is asked about once', () => {
  installHost({ volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  const cell = measuredCell()
  cell.lesions.setState(({ lesions: [lesion] }) => ({
    lesions: [{ ...lesion!, drawing, saved: { record: savedLesion('a'), drawing } }],
  }))
  leaveLesions({ cells: [cell], scope: 'all' }, () => {})
  expect(pendingLeave.getState().leave).not.toBeNull()
  discardAndLeave()
  expect(isLeaveDirty([cell])).toBe(false)
})

const isAsking = () => pendingLeave.getState().leave !== null

test('whoever leaves the study is asked about each lesion, not only about the one that he works on', () => {
  installHost({ holdWork: async () => {}, volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) } })
  scanSession.setState({ index: buildDicomIndex([image('one', 1, { studyInstanceUID: 'left' })]) })
  fillSlots(['one'])
  const stop = followLesions()
  const [{ lesions }] = allCells() as [ReturnType<typeof allCells>[number]]
  lesions.setState((list) => addLesion(changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing })), 'active'))
  goHome()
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
  expect(isAsking()).toBe(true)
  noteLocalDataCleared()
  expect(isAsking()).toBe(false)
  stop()
})

test('lesions that are only kept while the window is open are asked about when it closes, and then stored', async () => {
  const written: string[] = []
  let remember = false
  installHost({
    holdWork: async () => {},
    volumeMeasure: {
      load: async () => ({ remember, results: [], notice: null }),
      async apply(_, op) {
        written.push(op.type)
        if (op.type === 'setRemember') remember = op.remember
        return { ok: true, remember, results: op.type === 'upsertMany' ? op.records : [] }
      },
    },
  })
  const stop = followLesions()
  const study = resultsOfStudy('private')
  await study.reload()
  await study.save([savedLesion('a')])
  let isClosed = false
  goHome()
  expect(isAsking()).toBe(false)
  leaveWindow(() => (isClosed = true))
  expect([isAsking(), isClosed]).toEqual([true, false])
  cancelLeave()
  leaveWindow(() => (isClosed = true))
  await saveAndLeave()
  expect([isAsking(), isClosed, written]).toEqual([false, true, ['upsertMany', 'setRemember']])
  stop()
})
