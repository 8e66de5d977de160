/**
 * The saved lesions of a study, one list for all cells of the window. A change shows at once and is written behind the
 * ones before it; if it cannot be written, it is taken back and the others stay. While the user does not want his
 * measurements remembered, what he saves is held on screen only.
 */
import { createStore, type StoreApi } from 'zustand/vanilla'
import { applyVolumeOp, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
import { MAX_RESULT_NAME_CHARS } from '#shared/settings/limits.ts'
import type { VolumeMeasurementsLoad, VolumeResultRecord, VolumeStoreOp, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportFailure } from '../measured/report-failure.ts'

type Failure = Extract<VolumeStoreReply, { ok: false }>['code']

type ShownResults = VolumeMeasurementsLoad & {
  readonly loadError: 'load_failed' | null
  /** Of the last write. */
  readonly saveError: Failure | null
}

type ResultsList = {
  readonly state: StoreApi<ShownResults>
  /** All that the user sees is in the file. */
  isWritten(): boolean
  reload(): Promise<void>
  save(records: readonly VolumeResultRecord[]): Promise<VolumeStoreReply>
  rename(id: string, name: string): Promise<VolumeStoreReply>
  remove(id: string): Promise<VolumeStoreReply>
  removeAll(): Promise<VolumeStoreReply>
  /** What was held on screen until now is written first. */
  setRemember(remember: boolean): Promise<VolumeStoreReply>
}

type Host = Pick<typeof vexa.volumeMeasure, 'load' | 'apply'>

const EMPTY: StudyResults = { remember: true, results: [] }

export function createResultsList(study: string, host: Host): ResultsList {
  const state = createStore<ShownResults>(() => ({ ...EMPTY, notice: null, loadError: null, saveError: null }))
  /** As the host last answered. */
  let written = EMPTY
  let unanswered: readonly VolumeStoreOp[] = []
  let held: readonly VolumeResultRecord[] = []
  let queue: Promise<unknown> = Promise.resolve()

  const show = (more: Partial<ShownResults> = {}) => {
    const results = unanswered.reduce((before, op) => applyVolumeOp(before, op) ?? before, written)
    const ids = new Set(held.map(({ id }) => id))
    state.setState({ remember: results.remember, results: [...results.results.filter(({ id }) => !ids.has(id)), ...held], ...more })
  }

  async function send(op: VolumeStoreOp): Promise<VolumeStoreReply> {
    const reply = await host.apply(study, op).catch((error: unknown): VolumeStoreReply => {
      console.error('[volumeMeasure] a change was not written:', error)
      return { ok: false, code: 'write_failed' }
    })
    unanswered = unanswered.filter((each) => each !== op)
    if (reply.ok) written = { remember: reply.remember, results: reply.results }
    show(reply.ok ? { notice: null } : { saveError: reply.code })
    return reply
  }

  function write(op: VolumeStoreOp): Promise<VolumeStoreReply> {
    unanswered = [...unanswered, op]
    show({ saveError: null })
    const reply = queue.then(() => send(op))
    queue = reply
    return reply
  }

  const answerAtOnce = (): VolumeStoreReply => {
    show({ saveError: null })
    const { remember, results } = state.getState()
    return { ok: true, remember, results }
  }
  const isHeld = (id: string) => held.some((record) => record.id === id)

  async function writeHeld(): Promise<VolumeStoreReply> {
    const records = held
    const reply = await write({ type: 'upsertMany', records })
    // What was saved meanwhile is not in the file yet.
    if (reply.ok) held = held.filter((record) => !records.includes(record))
    return !reply.ok || held.length === 0 ? reply : writeHeld()
  }

  return {
    state,
    isWritten: () => unanswered.length + held.length === 0,
    async reload() {
      state.setState({ loadError: null })
      const loaded = queue.then(() => host.load(study)).then(
        ({ remember, results, notice }) => {
          written = { remember, results }
          show({ notice })
        },
        (error: unknown) => {
          reportFailure(error instanceof Error ? error : new Error('volume_load_failed'))
          written = EMPTY
          show({ notice: 'corrupt', loadError: 'load_failed' })
        },
      )
      queue = loaded
      await loaded
      // Another window has been told to remember them.
      if (written.remember && held.length > 0) await writeHeld()
    },
    async save(records) {
      if (state.getState().remember) return write({ type: 'upsertMany', records })
      const ids = new Set(records.map(({ id }) => id))
      held = [...held.filter(({ id }) => !ids.has(id)), ...records]
      return answerAtOnce()
    },
    async rename(id, name) {
      const text = name.trim().slice(0, MAX_RESULT_NAME_CHARS)
      if (!text) return { ok: false, code: 'invalid' }
      if (!isHeld(id)) return write({ type: 'rename', id, name: text })
      held = held.map((record) => (record.id === id ? { ...record, name: text } : record))
      return answerAtOnce()
    },
    async remove(id) {
      const wasHeld = isHeld(id)
      held = held.filter((record) => record.id !== id)
      // An older form of it may be in the file.
      return wasHeld && !written.results.some((record) => record.id === id) ? answerAtOnce() : write({ type: 'remove', id })
    },
    async removeAll() {
      held = []
      return write({ type: 'forgetAll' })
    },
    async setRemember(remember) {
      if (remember && held.length > 0) {
        const reply = await writeHeld()
        if (!reply.ok) return reply
      }
      const reply = await write({ type: 'setRemember', remember })
      return reply.ok && remember && held.length > 0 ? writeHeld() : reply
    },
  }
}

const lists = new Map<string, ResultsList>()

/**
 * Told which study's file has changed. Without it a window would go on writing measurements that the user has asked another
 * one not to remember.
 */
const otherWindows = globalThis.window && new BroadcastChannel('orvelle.savedLesions')
otherWindows?.addEventListener('message', ({ data: study }) => void lists.get(study)?.reload())

const host: Host = {
  load: (study) => vexa.volumeMeasure.load(study),
  async apply(study, op) {
    const reply = await vexa.volumeMeasure.apply(study, op)
    if (reply.ok) otherWindows?.postMessage(study)
    return reply
  },
}

/** Read when it is first asked for. */
export function resultsOfStudy(studyInstanceUID: string): ResultsList {
  let list = lists.get(studyInstanceUID)
  if (!list) {
    list = createResultsList(studyInstanceUID, host)
    lists.set(studyInstanceUID, list)
    void list.reload()
  }
  return list
}

/** What is saved of the study that a cell shows. */
export const savedOf = ({ studyInstanceUID }: { readonly studyInstanceUID: string }): readonly VolumeResultRecord[] =>
  resultsOfStudy(studyInstanceUID).state.getState().results

/** Their files are gone. */
export const forgetStudyResults = (): void => lists.clear()

/** Other windows may have written into the files since they were read. */
export function readStudyResultsAnew(): void {
  for (const [study, list] of lists) if (list.isWritten()) lists.delete(study)
}
