/**
 * Stores copies of unsaved lesions while the user measures, so that they outlive a crash, a power cut and the end of the session. When
 * their series is opened again, they come back unsaved.
 */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { LesionDrawing } from '../../lesions/index.ts'
import { allCells, followCells, localDataCleared, wholeSeries, windowMessages } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { measuredIn, measuredSeriesOf } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { canHaveLesions } from '../panel/can-have-lesions.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { unsavedIn, type Unsaved } from '../saving/leaving.ts'
import { claimLesion } from './claim-lesion.ts'
import { bringBack, rescueCopyOf } from './rescue-copy.ts'

const WRITE_AFTER_MS = 1000

type Claim = {
  readonly studyInstanceUID: string
  readonly letGo: () => void
  /** What the copy shows. Undefined while there is none. */
  readonly drawing?: LesionDrawing
}

/** The unsaved lesions of this window by the ids of their records. While a claim is being made, or if another window has it, it is null. */
const claims = new Map<string, Claim | null>()

const studyOf = ({ cell }: Unsaved) => measuredSeriesOf(cell.listed.getState()).studyInstanceUID

/** The unsaved lesions of the window. Where the user has switched storing off, there are none to copy. */
function lesionsToCopy(): ReadonlyMap<string, Unsaved> {
  const unsaved = unsavedIn({ cells: allCells(), scope: 'all' })
  const stored = unsaved.filter((each) => resultsOfStudy(studyOf(each)).state.getState().remember)
  return new Map(stored.map((each) => [each.lesion.recordId, each]))
}

/** Makes the copies what the window shows. It must not wait in between, because the page may be about to end. */
function writeCopies(): void {
  const unsaved = lesionsToCopy()
  for (const [id, claim] of claims) {
    if (unsaved.has(id)) continue
    claims.delete(id)
    if (claim) void vexa.unsavedLesions.keep(claim.studyInstanceUID, { kept: [], ended: [id] }).catch(reportFailure).finally(claim.letGo)
  }
  const changed = new Map<string, VolumeResultRecord[]>()
  for (const [id, each] of unsaved) {
    const { cell, lesion } = each
    const claim = claims.get(id)
    if (claim === undefined) void claimNew(id, studyOf(each)).catch(reportFailure)
    if (!claim || claim.drawing === lesion.drawing) continue
    const copy = rescueCopyOf(lesion, measuredIn(cell))
    if (!copy) continue
    claims.set(id, { ...claim, drawing: lesion.drawing })
    changed.set(claim.studyInstanceUID, [...(changed.get(claim.studyInstanceUID) ?? []), copy])
  }
  for (const [study, kept] of changed) void vexa.unsavedLesions.keep(study, { kept, ended: [] }).catch(reportFailure)
}

async function claimNew(id: string, studyInstanceUID: string): Promise<void> {
  claims.set(id, null)
  const letGo = await claimLesion(id)
  if (!letGo) return
  // The lesion may have been saved or discarded meanwhile.
  if (!claims.has(id)) return letGo()
  claims.set(id, { studyInstanceUID, letGo })
  writeCopies()
}

async function bringBackInto(cell: Cell): Promise<void> {
  if (!canHaveLesions(cell.listed.getState().series)) return
  await wholeSeries(cell.seriesUID)
  const { studyInstanceUID, seriesInstanceUID } = measuredSeriesOf(cell.listed.getState())
  const kept = await vexa.unsavedLesions.load(studyInstanceUID)
  const copies = kept.filter((copy) => copy.seriesInstanceUID === seriesInstanceUID && !claims.has(copy.id))
  if (copies.length === 0) return
  const saved = resultsOfStudy(studyInstanceUID)
  await saved.reload()
  let isBack = false
  for (const copy of copies) {
    const letGo = await claimLesion(copy.id)
    if (!letGo) continue
    if (allCells().includes(cell) && bringBack(cell, copy, saved.state.getState().results)) {
      claims.set(copy.id, { studyInstanceUID, letGo })
      isBack = true
    } else letGo()
  }
  if (isBack) windowMessages.setState({ notice: (t) => t('viewer:volumeMeasure.unsaved.back') })
}

/** Answers a function that ends this. */
export function followRescue(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const write = () => {
    clearTimeout(timer)
    timer = undefined
    writeCopies()
  }
  const noteChange = () => {
    const unsaved = lesionsToCopy()
    // A lesion that is saved or discarded must not come back, and the window may close at any moment after that.
    if (unsaved.size !== claims.size || [...unsaved.keys()].some((id) => !claims.has(id))) write()
    else if (unsaved.size > 0) timer ??= setTimeout(write, WRITE_AFTER_MS)
  }
  window.addEventListener('pagehide', write)
  return endAll([
    () => window.removeEventListener('pagehide', write),
    () => clearTimeout(timer),
    localDataCleared.subscribe(() => {
      for (const claim of claims.values()) claim?.letGo()
      claims.clear()
    }),
    followCells((cell) => {
      void bringBackInto(cell).catch(reportFailure)
      return endAll([cell.lesions.subscribe(noteChange), noteChange])
    }),
  ])
}
