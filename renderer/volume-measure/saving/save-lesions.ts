/** Saving, in one write for all that is asked for at once, and one after the other. */
import { createStore } from 'zustand/vanilla'
import type { VolumeResultRecord, VolumeStoreReply } from '#shared/lesions/volume-records.ts'
import { reportUsage, type VolumeMeasureStep } from '../../analytics/index.ts'
import { cellView } from '../../imaging/index.ts'
import { filledInCount, makeGhosts } from '../draw/ghosts.ts'
import { changeLesion, type Lesion } from '../../lesions/index.ts'
import { wholeSeries } from '../../session/index.ts'
import { measuredIn, type Measured, type MeasuredCell } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { gradeForSpacingMm } from '../measured/spacing-analysis.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { nextWizard } from '../wizard/run/next-wizard.ts'
import { buildLesionRecord, namesIn } from './build-record.ts'
import { methodOf, whyNotSavable, type Hindrance } from './unsaved.ts'

type SaveError = Extract<VolumeStoreReply, { ok: false }>['code']

type Saves = {
  /** Lesions on their way into the file. */
  readonly running: ReadonlySet<string>
  /** By lesion. One stays until this lesion is saved, whatever becomes of the others. */
  readonly errors: ReadonlyMap<string, SaveError>
}

export const saves = createStore<Saves>(() => ({ running: new Set(), errors: new Map() }))

export const noteSaveErrors = (ids: readonly string[], error: SaveError | undefined) =>
  saves.setState(({ errors }) => {
    const rest = [...errors].filter(([id]) => !ids.includes(id))
    return { errors: new Map(error ? [...rest, ...ids.map((id) => [id, error] as const)] : rest) }
  })

/** Since when each cell has been measured in: how long it takes is told with each result. */
const begun = new WeakMap<MeasuredCell, number>()

export const noteMeasuringBegun = (cell: MeasuredCell): void => void begun.set(cell, Date.now())

/** What the user has not accepted is not his measurement. */
async function hindranceOf(lesion: Lesion, cell: Measured): Promise<Hindrance | undefined> {
  const { stack, interpolates } = cell
  if (interpolates) await makeGhosts(lesion.drawing, stack)
  return whyNotSavable(lesion, cell, interpolates ? filledInCount(lesion.drawing, stack) : 0)
}

let queue: Promise<unknown> = Promise.resolve()

/** Settles once nothing is on its way into a file. */
export const savesEnded = (): Promise<unknown> => queue

/** Those that cannot be saved yet stay as they are, and so does one that is drawn on meanwhile. */
export function saveLesions(cell: MeasuredCell, lesionIds: readonly string[]): Promise<void> {
  const { running } = saves.getState()
  const ids = lesionIds.filter((id) => !running.has(id))
  if (ids.length === 0) return queue.then(() => {})
  saves.setState({ running: new Set([...running, ...ids]) })
  const saved = queue.then(() => save(cell, ids)).catch((error: unknown) => {
    noteSaveErrors(ids, 'write_failed')
    reportFailure(error)
  }).finally(() => saves.setState((now) => ({ running: new Set([...now.running].filter((id) => !ids.includes(id))) })))
  queue = saved
  return saved
}

async function save(cell: MeasuredCell, lesionIds: readonly string[]): Promise<void> {
  // Half of a lesion would measure as if it were all of it.
  await wholeSeries(cell.seriesUID)
  const state = measuredIn(cell)
  const results = resultsOfStudy(state.series.studyInstanceUID)
  const names = namesIn(state)
  const built: { readonly lesion: Lesion; readonly record: VolumeResultRecord }[] = []
  for (const lesion of state.lesions.filter(({ id }) => lesionIds.includes(id))) {
    if (await hindranceOf(lesion, state)) continue
    const record = await buildLesionRecord(lesion, state, names.get(lesion.id)!)
    built.push({ lesion, record })
  }
  if (built.length === 0) return
  // A name that the user has just given is in the list before the lesion itself knows of it.
  const listed = results.state.getState().results
  const nameOf = ({ id, name }: VolumeResultRecord) => listed.find((each) => each.id === id)?.name ?? name
  const reply = await results.save(built.map(({ record }) => ({ ...record, name: nameOf(record) })))
  noteSaveErrors(built.map(({ lesion }) => lesion.id), reply.ok ? undefined : reply.code)
  if (!reply.ok) reportFailure(new Error(`volume_save_${reply.code}`))
  for (const { lesion, record } of built) {
    reportSaved(cell, state, lesion, reply.ok ? undefined : reply.code)
    if (!reply.ok) continue
    // As the file has it, with its texts cut to their length.
    const kept = reply.results.find(({ id }) => id === record.id) ?? record
    cell.lesions.setState((now) => changeLesion(now, lesion.id, (each) => ({
      ...each, saved: { record: kept, drawing: lesion.drawing }, wizard: each.wizard && nextWizard(each.wizard, { type: 'saved' }),
    })))
  }
}

function reportSaved(cell: MeasuredCell, { series, stack, lesions }: Measured, lesion: Lesion, failure: SaveError | undefined): void {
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

const reasonOf = (code: SaveError): VolumeMeasureStep['reason'] => (code === 'invalid' || code === 'newer' ? 'other' : code)
