import { expect, test, vi } from 'vitest'
import type { UnsavedChange, VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { buildDicomIndex } from '#shared/studies/study-index.ts'
import { answerLater, image, installHost, settle } from '../../../tests/host-stub.ts'
import { changeLesion, NOTHING_DRAWN } from '../../lesions/index.ts'
import { allCells, scanSession, windowMessages } from '../../session/index.ts'
import { fillSlots } from '../../session/cells/grid.ts'
import { followRescue } from './follow-rescue.ts'

const page = new EventTarget()
vi.stubGlobal('window', page)
vi.stubGlobal('navigator', { locks: { request: async (_name: string, _options: object, callback: (lock: object) => unknown) => callback({}) } })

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
  scanSession.setState({ index: buildDicomIndex([image('drawn', 1), image('drawn', 2), image('drawn', 3)]) })
  fillSlots(['drawn'])
  const [{ lesions }] = allCells() as [ReturnType<typeof allCells>[number]]
  const mark = (last: string) => lesions.setState((list) => changeLesion(list, list.activeId, (lesion) =>
    ({ ...lesion, drawing: { ...NOTHING_DRAWN, marks: { first: 'drawn.1', last } } })))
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
