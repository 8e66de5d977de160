import { expect, test, vi } from 'vitest'
import type { UnsavedChange, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { answerLater, image, installHost, settle } from '../../../tests/host-stub.ts'
import { lesion as savedLesion } from '../../../tests/stores/make-lesion.ts'
import { changeLesion, NOTHING_DRAWN, type LesionDrawing } from '../../lesions/index.ts'
import { allCells, scanSession, windowMessages } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { followRescue } from './follow-rescue.ts'

const page = new EventTarget()
vi.stubGlobal('window', page)
const locked = new Set<string>()
vi.stubGlobal('navigator', { locks: {
  async request(name: string, _options: object, callback: (lock: object | null) => unknown) {
    if (locked.has(name)) return callback(null)
    locked.add(name)
    await callback({})
    locked.delete(name)
  },
} })

function openCell(series: string) {
  scanSession.setState({ index: buildDicomIndex([image(series, 1), image(series, 2), image(series, 3)]) })
  fillSlots([series])
  const [{ lesions }] = allCells() as [ReturnType<typeof allCells>[number]]
  const draw = (drawing: LesionDrawing) => lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, drawing })))
  return { draw, mark: (last: string) => draw({ ...NOTHING_DRAWN, marks: { first: `${series}.1`, last } }) }
}

test('what was drawn last is copied even if the page ends at once, and the user hears of copies that fail', async () => {
  let isFull = false
  const markedIn = ({ kept }: UnsavedChange) => kept.map(({ abcSlices }) => abcSlices?.lastSop)
  const copied: unknown[] = []
  installHost({
    volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) },
    unsavedLesions: {
      load: async () => [],
      async keep(_, change) {
        copied.push(...markedIn(change))
        if (isFull) throw new Error('ENOSPC')
      },
    },
  })
  const { mark } = openCell('drawn')
  const stop = followRescue()
  mark('drawn.2')
  await settle()
  expect(copied).toEqual(['drawn.2'])
  mark('drawn.3')
  await settle()
  page.dispatchEvent(new Event('pagehide'))
  expect(copied).toEqual(['drawn.2', 'drawn.3'])

  isFull = true
  mark('drawn.1')
  page.dispatchEvent(new Event('pagehide'))
  await settle()
  expect(windowMessages.getState().strip).not.toBeNull()
  stop()
})

test('what is drawn while the copy before is still being removed is copied, too', async () => {
  const removed = answerLater<void>()
  const kept: string[] = []
  installHost({
    volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) },
    unsavedLesions: {
      load: async () => [],
      async keep(_, change) {
        kept.push(...change.kept.map(({ abcSlices }) => abcSlices!.lastSop))
        if (change.ended.length > 0) await removed.promise
      },
    },
  })
  const { draw, mark } = openCell('next')
  const stop = followRescue()
  mark('next.2')
  await settle()
  draw(NOTHING_DRAWN)
  mark('next.3')
  await settle()
  removed.answer()
  await settle()
  expect(kept).toEqual(['next.2', 'next.3'])
  stop()
})

test('what is drawn while the lesion is being saved is copied as a change of the saved one', async () => {
  const dates: string[] = []
  installHost({
    volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) },
    unsavedLesions: { load: async () => [], keep: async (_, { kept }) => void dates.push(...kept.map(({ createdAt }) => createdAt)) },
  })
  const { mark } = openCell('changed')
  const stop = followRescue()
  mark('changed.2')
  await settle()
  const record = savedLesion('a')
  allCells()[0]!.lesions.setState((list) => changeLesion(list, list.activeId, (lesion) => ({ ...lesion, saved: { record, drawing: NOTHING_DRAWN } })))
  page.dispatchEvent(new Event('pagehide'))
  expect(dates).toEqual(['', record.createdAt])
  stop()
})

test('a lesion comes back also if its series has left the cell and returned before the copies were read', async () => {
  const locked = new Set<string>()
  async function request(name: string, _options: object, callback: (lock: object | null) => unknown): Promise<void> {
    const isFree = !locked.has(name)
    locked.add(name)
    // The answer comes from another process.
    await settle()
    await callback(isFree ? {} : null)
    if (isFree) locked.delete(name)
  }
  vi.stubGlobal('navigator', { locks: { request } })
  let copy: VolumeResultRecord | undefined
  let copies: Promise<readonly VolumeResultRecord[]> = Promise.resolve([])
  installHost({
    volumeMeasure: { load: async () => ({ remember: true, results: [], notice: null }), apply: async () => ({ ok: false, code: 'invalid' }) },
    unsavedLesions: { load: () => copies, keep: async (_, { kept }) => void (copy ??= kept[0]) },
  })
  scanSession.setState({ index: buildDicomIndex([image('left', 1), image('left', 2), image('other')]) })
  fillSlots(['left'])
  const stop = followRescue()
  const lesions = () => allCells()[0]!.lesions
  lesions().setState((list) => changeLesion(list, list.activeId, (lesion) =>
    ({ ...lesion, drawing: { ...NOTHING_DRAWN, marks: { first: 'left.1', last: 'left.2' } } })))
  await vi.waitFor(() => expect(copy).toBeDefined())

  const { promise, answer } = answerLater<readonly VolumeResultRecord[]>()
  copies = promise
  for (const series of ['other', 'left', 'other', 'left']) {
    fillSlots([series])
    await settle()
  }
  answer([copy!])
  await vi.waitFor(() => expect(lesions().getState().lesions.map(({ recordId }) => recordId)).toContain(copy!.id))
  stop()
})
