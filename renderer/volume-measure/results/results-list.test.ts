import { expect, test } from 'vitest'
import { applyVolumeOp, hasChangedSince, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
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
      if (op.type === 'upsertMany' && op.known && hasChangedSince(op.known, file)) return { ok: false, code: 'changed' } as const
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

test('what two windows hold of the same lesion is all written once storing is allowed, and each goes on with its own', async () => {
  const host = fakeHost()
  const [here, there] = [createResultsList('1.2', host), createResultsList('1.2', host)]
  await here.save([lesion('a'), lesion('b')])
  await here.setRemember(false)
  await there.reload()
  const versions = [here, there].map((_, window) => ({ ...lesion('a'), createdAt: `${window}`, volumeCm3: window }))
  await Promise.all([here, there].map((list, window) => list.save([versions[window]!], [lesion('a')])))
  // A version that is saved once more still replaces the one in the file.
  await here.save([versions[0]!], [versions[0]!])
  await Promise.all([here.setRemember(true), there.setRemember(true)])
  await Promise.all([here.reload(), there.reload()])
  const own = there.state.getState().separated.get('a')
  expect(own).toMatchObject({ ...versions[1], id: expect.not.stringMatching(/^a$/), name: 'a (2)', color: expect.any(String) })
  for (const { state } of [here, there]) {
    expect(state.getState()).toMatchObject({ remember: true, results: [lesion('b'), versions[0], own] })
  }
})

test('a save is held on screen if another window has forbidden storing a moment ago, and refused if it has changed the lesion', async () => {
  const host = fakeHost()
  const [here, there] = [createResultsList('1.2', host), createResultsList('1.2', host)]
  const later = { ...lesion('a'), createdAt: 'later' }
  await here.save([later])
  expect(await there.save([lesion('a')], [lesion('a')])).toEqual({ ok: false, code: 'changed' })
  expect(there.state.getState()).toMatchObject({ results: [later], saveError: null })
  await here.setRemember(false)
  expect(await there.save([lesion('b')])).toEqual({ ok: false, code: 'changed' })
  await there.save([lesion('b')])
  expect([idsOf(there), host.ids()]).toEqual([['a', 'b'], ['a']])
})

test('lesions held on screen stay there if writing them fails', async () => {
  const host = fakeHost({ refuses: ({ type }) => type === 'upsertMany' })
  const list = createResultsList('1.2', host)
  await list.setRemember(false)
  await list.save([lesion('a')])
  expect(await list.setRemember(true)).toMatchObject({ ok: false })
  expect(list.state.getState()).toMatchObject({ remember: false, results: [{ id: 'a' }], saveError: 'write_failed' })
})
