/**
 * Stores copies of unsaved lesions while the user measures, so that they outlive a crash, a power cut and the end of the session. When
 * their series is opened again, they come back unsaved.
 */
import type { UnsavedChange } from '#shared/lesions/volume-records.ts'
import type { Lesion } from '../../lesions/index.ts'
import { allCells, followCells, localDataCleared, wholeSeries, windowMessages } from '../../session/index.ts'
import { endAll } from '../../ui/index.ts'
import type { Cell } from '../../viewer/index.ts'
import { measuredIn, measuredSeriesOf, stackIn } from '../measured/measured-cell.ts'
import { reportFailure } from '../measured/report-failure.ts'
import { canHaveLesions } from '../panel/can-have-lesions.ts'
import { resultsOfStudy } from '../results/study-results.ts'
import { unsavedIn, type Unsaved } from '../leaving/unsaved-in.ts'
import { volumeOf } from '../saving/unsaved.ts'
import { claimLesion } from './claim-lesion.ts'
import { bringBack, isCopyOfSaved, rescueCopyOf } from './rescue-copy.ts'

/** Each change is copied at once, unless many follow each other: to copy a large lesion takes a moment. */
const WRITE_INTERVAL_MS = 1000

type Claim = {
  readonly studyInstanceUID: string
  readonly letGo: () => void
  /** What the copy shows. Undefined while there is none. */
  readonly copied?: Copied | undefined
}

/** `saved` tells of which saved version the drawing is a change. */
type Copied = Pick<Lesion, 'drawing' | 'saved'> & { readonly cm3: number | undefined }

/** The unsaved lesions of this window by the ids of their records. While a claim is being made, or if another window has it, it is null. */
const claims = new Map<string, Claim | null>()

const unsavedLesions = (): ReadonlyMap<string, Unsaved> =>
  new Map(unsavedIn({ cells: allCells(), scope: 'all' }).map((each) => [each.lesion.recordId, each]))

/** Where the user has switched storing off, there is nothing to copy. */
function toCopy({ cell, lesion }: Unsaved): Copied | undefined {
  const { remember } = resultsOfStudy(measuredSeriesOf(cell.listed.getState()).studyInstanceUID).state.getState()
  return remember ? { drawing: lesion.drawing, saved: lesion.saved, cm3: volumeOf(lesion, stackIn(cell)) } : undefined
}

/** Settles once the host has written all that was sent to it. */
let written: Promise<unknown> = Promise.resolve()
let hasFailed = false

function send({ studyInstanceUID }: Claim, { kept = [], ended = [] }: Partial<UnsavedChange>): Promise<void> {
  const sent = vexa.unsavedLesions.keep(studyInstanceUID, { kept, ended }).then(() => {
    hasFailed = false
  }, (error: unknown) => {
    reportFailure(error)
    // The next change tries again, but tells the user no second time.
    for (const { id } of kept) {
      const own = claims.get(id)
      if (own) claims.set(id, { ...own, copied: undefined })
    }
    // A dialog would come in the middle of a stroke.
    if (kept.length > 0 && !hasFailed) windowMessages.setState({ strip: (t) => t('viewer:volumeMeasure.unsaved.notKept') })
    hasFailed = true
  })
  written = Promise.all([written, sent])
  return sent
}

/** The removal of copies by the ids of their lesions. Until it is written, this window still has its claim. */
const removals = new Map<string, Promise<void>>()

const removeCopy = (id: string, own: Claim) => removals.set(id, send(own, { ended: [id] }).finally(own.letGo))

/** Makes the copies agree with the window. It must not wait in between, because the page may be about to end. */
function writeCopies(): void {
  const unsaved = unsavedLesions()
  for (const [id, own] of claims) {
    if (unsaved.has(id)) continue
    claims.delete(id)
    if (own) removeCopy(id, own)
  }
  for (const [id, each] of unsaved) {
    const own = claims.get(id)
    if (own === undefined) void claimNew(id, each).catch(reportFailure)
    const copied = toCopy(each)
    if (!own || (['drawing', 'saved', 'cm3'] as const).every((part) => own.copied?.[part] === copied?.[part])) continue
    claims.set(id, { ...own, copied })
    const copy = copied && rescueCopyOf(each.lesion, measuredIn(each.cell))
    void send(own, copy ? { kept: [copy] } : { ended: [id] })
  }
}

/** Answers undefined while another window works on the lesion. */
async function claim(id: string, studyInstanceUID: string): Promise<Claim | undefined> {
  const free = await claimLesion(id)
  if (!free) return undefined
  // The user may switch storing off, and then no copy may stay either.
  const unfollow = resultsOfStudy(studyInstanceUID).state.subscribe((now, before) => now.remember !== before.remember && writeNow())
  return { studyInstanceUID, letGo: endAll([unfollow, free]) }
}

async function claimNew(id: string, { cell }: Unsaved): Promise<void> {
  claims.set(id, null)
  // The user may have gone on a moment after he had saved the lesion, or taken back a change.
  await removals.get(id)
  const own = await claim(id, measuredSeriesOf(cell.listed.getState()).studyInstanceUID)
  if (!own) return
  // The lesion may have been saved or discarded meanwhile.
  if (!claims.has(id)) return own.letGo()
  claims.set(id, own)
  writeCopies()
}

let timer: ReturnType<typeof setTimeout> | undefined
let writtenAt = -Infinity

function writeNow(): void {
  clearTimeout(timer)
  timer = undefined
  writtenAt = performance.now()
  writeCopies()
}

function noteChange(): void {
  const unsaved = unsavedLesions()
  // A lesion that is saved or discarded must not come back, and the window may close at any moment after that.
  if (unsaved.size !== claims.size || [...unsaved.keys()].some((id) => !claims.has(id))) writeNow()
  else if (unsaved.size > 0) timer ??= setTimeout(() => void written.then(writeNow), writtenAt + WRITE_INTERVAL_MS - performance.now())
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
    // If the series has come into another cell meanwhile, that one brings the lesion back.
    const own = allCells().includes(cell) && (await claim(copy.id, studyInstanceUID))
    if (!own) continue
    if (isCopyOfSaved(copy, saved.state.getState().results, measuredIn(cell))) {
      // The program has ended right after the lesion was saved.
      removeCopy(copy.id, own)
      continue
    }
    if (allCells().includes(cell) && bringBack(cell, copy, saved.state.getState().results)) {
      const lesion = cell.lesions.getState().lesions.find(({ recordId }) => recordId === copy.id)
      claims.set(copy.id, { ...own, copied: lesion && toCopy({ cell, lesion }) })
      isBack = true
    } else own.letGo()
  }
  if (!isBack) return
  noteChange()
  windowMessages.setState({ notice: (t) => t('viewer:volumeMeasure.unsaved.back') })
}

/** Answers a function that ends this. */
export function followRescue(): () => void {
  window.addEventListener('pagehide', writeNow)
  return endAll([
    () => window.removeEventListener('pagehide', writeNow),
    localDataCleared.subscribe(() => {
      for (const own of claims.values()) own?.letGo()
      claims.clear()
    }),
    followCells((cell) => {
      // Volumes are known only once the series is whole.
      void bringBackInto(cell).catch(reportFailure).then(noteChange)
      return endAll([cell.lesions.subscribe(noteChange), noteChange])
    }),
    // Last, since the end of a cell is a change, too.
    () => clearTimeout(timer),
  ])
}
