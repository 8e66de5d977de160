import { expect, test } from 'vitest'
import { applyVolumeOp, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
import type { VolumeStoreOp } from '#shared/lesions/volume-records.ts'
import { lesion } from '../../../tests/stores/make-lesion.ts'
import { createResultsList } from './results-list.ts'

/** A host that can refuse changes and answers with a delay. */
function fakeHost({ refuses = () => false }: { refuses?: (op: VolumeStoreOp) => boolean } = {}) {
  let file: StudyResults = { remember: true, results: [] }
  const written: string[] = []
  return {
    written,
    ids: () => file.results.map(({ id }) => id),
    load: async () => ({ ...file, notice: null }),
    async apply(_study: string, op: VolumeStoreOp) {
      await Promise.resolve()
      written.push(op.type)
      if (refuses(op)) return { ok: false, code: 'write_failed' } as const
      file = applyVolumeOp(file, op)!
      return { ok: true, ...file } as const
    },
  }
}
const idsOf = ({ state }: ReturnType<typeof createResultsList>) => state.getState().results.map(({ id }) => id)

test('each change shows at once; one that fails goes, and the others stay', async () => {
  const host = fakeHost({ refuses: (op) => op.type === 'upsertMany' && op.records[0]!.id === 'a' })
  const list = createResultsList('1.2', host)
  const writes = [list.save([lesion('a')]), list.save([lesion('b')]), list.rename('b', ' liver ')]
  expect(idsOf(list)).toEqual(['a', 'b'])
  expect((await Promise.all(writes)).map(({ ok }) => ok)).toEqual([false, true, true])
  expect(list.state.getState()).toMatchObject({ results: [{ id: 'b', name: 'liver' }], saveError: 'write_failed' })
})

test('lesions that may not be stored stay on screen, and all are written once storing is allowed', async () => {
  const host = fakeHost()
  const list = createResultsList('1.2', host)
  await list.setRemember(false)
  await list.save([lesion('a')])
  await list.rename('a', 'first')
  expect([idsOf(list), host.ids()]).toEqual([['a'], []])

  const switching = list.setRemember(true)
  await list.save([lesion('b')])
  await switching
  expect([idsOf(list), host.ids()]).toEqual([['a', 'b'], ['a', 'b']])
  expect(list.state.getState().remember).toBe(true)
})

test('a window follows when another one forbids or allows storing', async () => {
  const host = fakeHost()
  const [here, there] = [createResultsList('1.2', host), createResultsList('1.2', host)]
  await there.setRemember(false)
  await here.reload()
  await here.save([lesion('a')])
  expect([idsOf(here), host.ids()]).toEqual([['a'], []])
  await there.setRemember(true)
  await here.reload()
  expect([host.ids(), here.isWritten()]).toEqual([['a'], true])
})

test('lesions held on screen stay there if writing them fails', async () => {
  const host = fakeHost({ refuses: ({ type }) => type === 'upsertMany' })
  const list = createResultsList('1.2', host)
  await list.setRemember(false)
  await list.save([lesion('a')])
  expect(await list.setRemember(true)).toMatchObject({ ok: false })
  expect(list.state.getState()).toMatchObject({ remember: false, results: [{ id: 'a' }], saveError: 'write_failed' })
})
