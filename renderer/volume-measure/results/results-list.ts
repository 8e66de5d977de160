import { createStore, type StoreApi } from 'zustand/vanilla'
import type { StudyResults } from '#shared/lesions/apply-volume-op.ts'
import type { LesionVersion, VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import { afterWriting, besideStored, withHeld, type HeldLesion } from './held-lesions.ts'
import { createStudyFile, EMPTY, type FileMessages, type Host } from './study-file.ts'

type ShownResults = StudyResults & FileMessages & {
  /**
   * Lesions that this window has measured and that now have a record of their own, since another window has stored its version
   * under the same id. The key is that id.
   */
  readonly separated: ReadonlyMap<string, VolumeResultRecord>
}

export type ResultsList = {
  readonly state: StoreApi<ShownResults>
  /** True if a lesion was saved while storing was off, so that it is gone once the window closes. */
  isHeld(id: string): boolean
  /** True if the file has everything that the user sees. */
  isWritten(): boolean
  reload(): Promise<void>
  /**
   * Saves the records in place of these earlier versions. If another window has changed the file since, nothing is saved and
   * the reply is `changed`. The list then has the new content.
   */
  save(records: readonly VolumeResultRecord[], replaced?: readonly LesionVersion[]): Promise<VolumeStoreReply>
  rename(id: string, name: string): Promise<VolumeStoreReply>
  remove(id: string): Promise<VolumeStoreReply>
  removeAll(): Promise<VolumeStoreReply>
  /** Answers what brings these lesions back once they are deleted. The file gets those again that it has now, also if nothing new may be stored. */
  keep(records: readonly VolumeResultRecord[]): () => Promise<VolumeStoreReply>
  /** Chooses whether lesions are stored in the file. Those that are only on screen so far are written first. */
  setRemember(remember: boolean): Promise<VolumeStoreReply>
}

/**
 * The saved lesions of a study as the user sees them. Each change shows at once and is then written to the study's file.
 * If the user does not want lesions to be stored, what he saves from then on is held on screen only.
 */
export function createResultsList(study: string, host: Host): ResultsList {
  const state = createStore<ShownResults>(() => ({ ...EMPTY, notice: null, loadError: null, saveError: null, separated: new Map() }))
  let held: readonly HeldLesion[] = []
  const isHeld = (id: string) => held.some(({ record }) => record.id === id)

  const show = (messages: Partial<FileMessages>) => {
    const { remember, results } = file.expected()
    state.setState({ remember, results: [...results.filter(({ id }) => !isHeld(id)), ...held.map(({ record }) => record)], ...messages })
  }
  const file = createStudyFile(study, host, show)

  const answerAtOnce = (): VolumeStoreReply => {
    show({ saveError: null })
    const { remember, results } = state.getState()
    return { ok: true, remember, results }
  }

  /** Writes what is held on screen. That takes several turns if the user or another window saves something meanwhile. */
  async function writeHeld(isAllowed: () => boolean): Promise<VolumeStoreReply> {
    while (held.length > 0 && isAllowed()) {
      const written = held
      const known = { remember: file.expected().remember, versions: written.flatMap(({ replaces }) => replaces ?? []) }
      const reply = await file.write({ type: 'upsertMany', records: written.map(({ record }) => record), known })
      if (reply.ok) held = afterWriting(held, written)
      else if (reply.code === 'changed') separate()
      else return reply
    }
    return answerAtOnce()
  }

  function separate(): void {
    const before = held
    held = besideStored(before, file.written().results)
    const separated = new Map(state.getState().separated)
    held.forEach(({ record }, index) => {
      const { id } = before[index]!.record
      if (id !== record.id) separated.set(id, record)
    })
    state.setState({ separated })
    show({})
  }

  return {
    state,
    isHeld,
    isWritten: () => file.isWritten() && held.length === 0,
    async reload() {
      state.setState({ loadError: null })
      await file.load()
      // The user may have allowed storing in another window.
      if (file.written().remember && held.length > 0) await writeHeld(() => file.written().remember)
    },
    async save(records, replaced = []) {
      if (state.getState().remember) return file.write({ type: 'upsertMany', records, known: { remember: true, versions: replaced } })
      held = withHeld(held, records, replaced)
      return answerAtOnce()
    },
    async rename(id, name) {
      const text = name.trim().slice(0, MAX_RESULT_NAME_CHARS)
      if (!text) return { ok: false, code: 'invalid' }
      if (!isHeld(id)) return file.write({ type: 'rename', id, name: text })
      held = held.map((each) => (each.record.id === id ? { ...each, record: { ...each.record, name: text } } : each))
      return answerAtOnce()
    },
    async remove(id) {
      const wasHeld = isHeld(id)
      held = held.filter(({ record }) => record.id !== id)
      // The file may have an older version of a lesion that is held on screen.
      return wasHeld && !file.written().results.some((record) => record.id === id) ? answerAtOnce() : file.write({ type: 'remove', id })
    },
    async removeAll() {
      held = []
      return file.write({ type: 'forgetAll' })
    },
    keep(records) {
      const onScreenOnly = records.filter(({ id }) => isHeld(id))
      return async () => {
        const { remember, results } = state.getState()
        // Another window may have saved some of them again.
        const missing = records.filter(({ id }) => results.every((each) => each.id !== id))
        const stored = missing.filter((record) => remember || !onScreenOnly.includes(record))
        held = withHeld(held, missing.filter((record) => !stored.includes(record)), [])
        return stored.length > 0 ? file.write({ type: 'upsertMany', records: stored }) : answerAtOnce()
      }
    },
    async setRemember(remember) {
      const reply = remember ? await writeHeld(() => true) : undefined
      if (reply?.ok === false) return reply
      const switched = await file.write({ type: 'setRemember', remember })
      return switched.ok && remember ? writeHeld(() => true) : switched
    },
  }
}
