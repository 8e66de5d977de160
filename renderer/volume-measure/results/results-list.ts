import { createStore, type StoreApi } from 'zustand/vanilla'
import type { StudyResults } from '#shared/lesions/apply-volume-op.ts'
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import { createStudyFile, EMPTY, type FileMessages, type Host } from './study-file.ts'

type ShownResults = StudyResults & FileMessages

export type ResultsList = {
  readonly state: StoreApi<ShownResults>
  /** True if a lesion was saved while storing was off, so that it is gone once the window closes. */
  isHeld(id: string): boolean
  /** True if the file has everything that the user sees. */
  isWritten(): boolean
  reload(): Promise<void>
  save(records: readonly VolumeResultRecord[]): Promise<VolumeStoreReply>
  rename(id: string, name: string): Promise<VolumeStoreReply>
  remove(id: string): Promise<VolumeStoreReply>
  removeAll(): Promise<VolumeStoreReply>
  /** Chooses whether lesions are stored in the file. Those that are only on screen so far are written first. */
  setRemember(remember: boolean): Promise<VolumeStoreReply>
}

/**
 * The saved lesions of a study as the user sees them. Each change shows at once and is then written to the study's file.
 * If the user does not want lesions to be stored, what he saves from then on is held on screen only.
 */
export function createResultsList(study: string, host: Host): ResultsList {
  const state = createStore<ShownResults>(() => ({ ...EMPTY, notice: null, loadError: null, saveError: null }))
  let held: readonly VolumeResultRecord[] = []
  const isHeld = (id: string) => held.some((record) => record.id === id)

  const show = (messages: Partial<FileMessages>) => {
    const { remember, results } = file.expected()
    state.setState({ remember, results: [...results.filter(({ id }) => !isHeld(id)), ...held], ...messages })
  }
  const file = createStudyFile(study, host, show)

  const answerAtOnce = (): VolumeStoreReply => {
    show({ saveError: null })
    const { remember, results } = state.getState()
    return { ok: true, remember, results }
  }

  async function writeHeld(): Promise<VolumeStoreReply> {
    const records = held
    const reply = await file.write({ type: 'upsertMany', records })
    // What the user has saved during the write is not in the file yet.
    if (reply.ok) held = held.filter((record) => !records.includes(record))
    return !reply.ok || held.length === 0 ? reply : writeHeld()
  }

  return {
    state,
    isHeld,
    isWritten: () => file.isWritten() && held.length === 0,
    async reload() {
      state.setState({ loadError: null })
      await file.load()
      // The user may have allowed storing in another window.
      if (file.written().remember && held.length > 0) await writeHeld()
    },
    async save(records) {
      if (state.getState().remember) return file.write({ type: 'upsertMany', records })
      const ids = new Set(records.map(({ id }) => id))
      held = [...held.filter(({ id }) => !ids.has(id)), ...records]
      return answerAtOnce()
    },
    async rename(id, name) {
      const text = name.trim().slice(0, MAX_RESULT_NAME_CHARS)
      if (!text) return { ok: false, code: 'invalid' }
      if (!isHeld(id)) return file.write({ type: 'rename', id, name: text })
      held = held.map((record) => (record.id === id ? { ...record, name: text } : record))
      return answerAtOnce()
    },
    async remove(id) {
      const wasHeld = isHeld(id)
      held = held.filter((record) => record.id !== id)
      // The file may have an older version of a lesion that is held on screen.
      return wasHeld && !file.written().results.some((record) => record.id === id) ? answerAtOnce() : file.write({ type: 'remove', id })
    },
    async removeAll() {
      held = []
      return file.write({ type: 'forgetAll' })
    },
    async setRemember(remember) {
      if (remember && held.length > 0) {
        const reply = await writeHeld()
        if (!reply.ok) return reply
      }
      const reply = await file.write({ type: 'setRemember', remember })
      return reply.ok && remember && held.length > 0 ? writeHeld() : reply
    },
  }
}
