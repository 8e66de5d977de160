import { applyVolumeOp, type StudyResults } from '#shared/lesions/apply-volume-op.ts'
import type { VolumeMeasurementsLoad, VolumeStoreError, VolumeStoreOp, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportFailure } from '../measured/report-failure.ts'

export type Host = Pick<typeof vexa.volumeMeasure, 'load' | 'apply'>

/** What the user is told about the file. */
export type FileMessages = Pick<VolumeMeasurementsLoad, 'notice'> & {
  readonly loadError: 'load_failed' | null
  /** Why the last write has failed. */
  readonly saveError: VolumeStoreError | null
}

type StudyFile = {
  /** The content of the file once all changes that are on their way have reached it. */
  expected(): StudyResults
  /** The content of the file when the host last told it. */
  written(): StudyResults
  /** True if no change is on its way. */
  isWritten(): boolean
  load(): Promise<void>
  /**
   * Changes are written one after the other. One that fails is taken back, and the others stay. If the file has changed, it
   * has been read again when this is answered.
   */
  write(op: VolumeStoreOp): Promise<VolumeStoreReply>
}

export const EMPTY: StudyResults = { remember: true, results: [] }

/** The file in which the host stores the lesions of a study. `onChange` is called whenever its content or a message has changed. */
export function createStudyFile(study: string, host: Host, onChange: (messages: Partial<FileMessages>) => void): StudyFile {
  let written = EMPTY
  let unanswered: readonly VolumeStoreOp[] = []
  let queue: Promise<unknown> = Promise.resolve()

  async function send(op: VolumeStoreOp): Promise<VolumeStoreReply> {
    const reply = await host.apply(study, op).catch((error: unknown): VolumeStoreReply => {
      console.error('[volumeMeasure] a change was not written:', error)
      return { ok: false, code: String(error).includes('REQUEST_TOO_LARGE') ? 'too_large' : 'write_failed' }
    })
    unanswered = unanswered.filter((each) => each !== op)
    if (reply.ok) written = { remember: reply.remember, results: reply.results }
    else if (reply.code === 'changed') return (await read()) ? reply : failed('write_failed')
    else return failed(reply.code)
    onChange({ notice: null })
    return reply
  }

  function failed(code: VolumeStoreError): VolumeStoreReply {
    onChange({ saveError: code })
    return { ok: false, code }
  }

  /** Answers whether the host could be asked. */
  const read = (): Promise<boolean> =>
    host.load(study).then(
      ({ remember, results, notice }) => {
        written = { remember, results }
        onChange({ notice })
        return true
      },
      (error: unknown) => {
        reportFailure(error instanceof Error ? error : new Error('volume_load_failed'))
        written = EMPTY
        onChange({ notice: 'corrupt', loadError: 'load_failed' })
        return false
      },
    )

  return {
    expected: () => unanswered.reduce((before, op) => applyVolumeOp(before, op) ?? before, written),
    written: () => written,
    isWritten: () => unanswered.length === 0,
    async load() {
      const loaded = queue.then(read)
      queue = loaded
      await loaded
    },
    write(op) {
      unanswered = [...unanswered, op]
      onChange({ saveError: null })
      const reply = queue.then(() => send(op))
      queue = reply
      return reply
    },
  }
}
