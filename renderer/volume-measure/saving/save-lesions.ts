/** Saves lesions. Those that are saved together go into the file in one write, and one write follows the other. */
import { createStore } from 'zustand/vanilla'
import type { VolumeResultRecord, VolumeStoreError, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportUsage, type VolumeMeasureStep } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { changeLesion, methodOf, type Lesion } from '../../lesions/index.ts'
import { wholeSeries } from '../../session/index.ts'
import { measuredIn, type Measured, type MeasuredCell } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { gradeForSpacingMm } from '../measured/spacing-analysis.ts'
import { versionOf } from '../results/held-lesions.ts'
import type { ResultsList } from '../results/results-list.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { nextWizard } from '../wizard/run/next-wizard.ts'
import { buildLesionRecord, saveNameOf } from './build-record.ts'
import { newerVersion, whyNotSavable } from './unsaved.ts'

type Saves = {
  /** The ids of the lesions that are being saved. */
  readonly running: ReadonlySet<string>
  /** The reason why saving a lesion has failed, by the lesion's id. It stays until that same lesion is saved. */
  readonly errors: ReadonlyMap<string, SaveError>
}

/** The host's answer, or that something went wrong before the host was asked. */
export type SaveError = VolumeStoreError | 'failed'

export const saves = createStore<Saves>(() => ({ running: new Set(), errors: new Map() }))

export const noteSaveErrors = (ids: readonly string[], error: SaveError | undefined) =>
  saves.setState(({ errors }) => {
    const rest = [...errors].filter(([id]) => !ids.includes(id))
    return { errors: new Map(error ? [...rest, ...ids.map((id) => [id, error] as const)] : rest) }
  })

function noteFailed(ids: readonly string[], error: unknown): void {
  noteSaveErrors(ids, 'failed')
  reportFailure(error)
}

/** When measuring began in each cell. Usage reports tell how long a measurement took. */
const begun = new WeakMap<MeasuredCell, number>()

export const noteMeasuringBegun = (cell: MeasuredCell): void => void begun.set(cell, Date.now())

let queue: Promise<unknown> = Promise.resolve()

/** Settles once no lesion is being saved any more. */
export const savesEnded = (): Promise<unknown> => queue

/** Saves these lesions. Those that cannot be saved yet, or were saved elsewhere since, are left out. What is drawn meanwhile stays, but unsaved. */
export function saveLesions(cell: MeasuredCell, lesionIds: readonly string[]): Promise<void> {
  const { running } = saves.getState()
  const ids = lesionIds.filter((id) => !running.has(id))
  if (ids.length === 0) return queue.then(() => {})
  saves.setState({ running: new Set([...running, ...ids]) })
  const saved = queue.then(() => save(cell, ids)).catch((error: unknown) => noteFailed(ids, error))
    .finally(() => saves.setState((now) => ({ running: new Set([...now.running].filter((id) => !ids.includes(id))) })))
  queue = saved
  return saved
}

async function save(cell: MeasuredCell, lesionIds: readonly string[]): Promise<void> {
  // While images of the series are missing, a lesion would be saved with too small a volume.
  await wholeSeries(cell.seriesUID)
  const state = measuredIn(cell)
  const results = resultsOfStudy(state.series.studyInstanceUID)
  const taken = results.state.getState().results.map(({ name }) => name)
  const drafts: Draft[] = []
  for (const lesion of state.lesions.filter(({ id }) => lesionIds.includes(id))) {
    if (whyNotSavable(lesion, state.stack)) continue
    // The others are saved all the same.
    const record = await buildLesionRecord(lesion, state, saveNameOf(lesion, taken, state.lesions)).catch((error: unknown) => noteFailed([lesion.id], error))
    if (!record) continue
    taken.push(record.name)
    drafts.push({ lesion, record })
  }
  const { built, reply } = await write(drafts, results)
  if (!reply) return
  noteSaveErrors(built.map(({ lesion }) => lesion.id), reply.ok ? undefined : reply.code)
  if (!reply.ok) reportFailure(new Error(`volume_save_${reply.code}`))
  for (const { lesion, record } of built) {
    reportSaved(cell, state, lesion, reply.ok ? undefined : reply.code)
    if (!reply.ok) continue
    // The host shortens long texts, so its version of the record is kept.
    const kept = reply.results.find(({ id }) => id === record.id) ?? record
    // If the record was deleted meanwhile, the lesion has got another id, and would be saved a second time with it.
    cell.lesions.setState((now) => changeLesion(now, lesion.id, (each) => ({
      ...each, recordId: kept.id, color: kept.color, saved: { record: kept, drawing: lesion.drawing }, former: undefined, wizard: each.wizard && nextWizard(each.wizard, { type: 'saved' }),
    })))
  }
}

type Draft = { readonly lesion: Lesion; readonly record: VolumeResultRecord }
type Written = { readonly built: readonly Draft[]; readonly reply?: Exclude<VolumeStoreReply, { code: 'changed' }> }

/**
 * Writes the lesions, except those of which there is a newer version. The host refuses to write if another window has changed
 * the file a moment ago. The list has the new content then, and tells which lesions can still be saved.
 */
async function write(drafts: readonly Draft[], results: ResultsList): Promise<Written> {
  const { results: listed } = results.state.getState()
  const built = drafts.filter(({ lesion }) => !newerVersion(lesion, listed))
  if (built.length === 0) return { built }
  // The user may have renamed the saved lesion a moment ago. The list knows that name before the lesion does.
  const nameOf = ({ id, name }: VolumeResultRecord) => listed.find((each) => each.id === id)?.name ?? name
  const replaced = built.flatMap(({ lesion: { saved } }) => (saved ? versionOf({ ...saved.record, name: nameOf(saved.record) }) : []))
  const reply = await results.save(built.map(({ record }) => ({ ...record, name: nameOf(record) })), replaced)
  return reply.ok || reply.code !== 'changed' ? { built, reply } : write(drafts, results)
}

function reportSaved(cell: MeasuredCell, { series, stack, lesions }: Measured, lesion: Lesion, failure: VolumeStoreError | undefined): void {
  const shared = { type: 'volumeMeasured', step: 'result_saved', method: methodOf(lesion), modality: series.modality, spacingGrade: gradeForSpacingMm(stack.spacingMm!) } as const
  if (failure) return reportUsage({ ...shared, reason: reasonOf(failure) })
  const { size } = lesion.drawing.regions
  const now = Date.now()
  reportUsage({
    ...shared, ...(size > 0 && { slices: size }), lesions: lesions.length, durationMs: now - (begun.get(cell) ?? now),
    plane: cellView(cell.viewportId)?.isRebuilt ? 'reformat' : 'native',
  })
  begun.set(cell, now)
}

const reasonOf = (code: VolumeStoreError): VolumeMeasureStep['reason'] => (code === 'invalid' || code === 'newer' ? 'other' : code)
