/** Makes the rows of a series from its records: without copies, in display order, and split into phases where it has some. */
import { isDisplayableInstance, isNonImageKind, isNonImageModality } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import type { SeriesRowKind } from '../images/object-kinds.ts'
import { detectPhases, isUneven } from './phase-split.ts'
import { compareNumbers, compareTexts } from '../images/record-order.ts'
import { orderByPosition, type ImagesByPosition } from '../geometry/slices/slice-order.ts'
import { gatherFrames, singleFrames } from '../images/single-frames.ts'
import { RECORDS_PER_STEP, type Steps } from '../steps.ts'

export type IndexSeries = {
  /**
   * Identifies this row and no other. For a phase it is that of the series that was split, followed by ":phase:" and
   * the number of the phase.
   */
  readonly seriesInstanceUID: string
  readonly seriesDescription?: string
  readonly seriesNumber?: number
  readonly modality?: string
  /** The kind of a series that holds no images. */
  readonly kind?: SeriesRowKind
  /** The files of the series in display order. */
  readonly instances: readonly InstanceRecord[]
  /** Only phases have these: the series that was split, the number of the phase from 1, and how many phases there are. */
  readonly phaseOf?: string
  readonly phaseIndex?: number
  readonly phaseCount?: number
  /** Set if nothing but time tells the phases apart, as before and after contrast. One window then suits all of them. */
  readonly isPhaseOfTime?: true
}

type SeriesRows = {
  readonly rows: readonly IndexSeries[]
  /** Set if the series may turn out to have phases once all of its files are there. */
  readonly isUnsure: boolean
}

/** The rows of one series: a single one, or one for each phase, or none when the series has nothing to show. */
export function* seriesRows(uid: string, records: Iterable<InstanceRecord>, kind: SeriesRowKind | undefined, isMoreToCome: boolean): Steps<SeriesRows> {
  const unique = yield* withoutCopies(records)
  const files = kind ? unique : unique.filter(isDisplayableInstance)
  const positions = yield* orderByPosition(singleFrames(files))
  yield
  const instances = yield* inDisplayOrder(files, positions)
  // The first image in display order describes the series. The one that was found first is another each time that a
  // folder is opened.
  const [first] = instances
  if (!first) return { rows: [], isUnsure: false }
  const series: IndexSeries = {
    seriesInstanceUID: uid,
    seriesDescription: first.seriesDescription,
    seriesNumber: first.seriesNumber,
    modality: first.modality,
    ...(kind ? { kind } : {}),
    instances,
  }
  if (kind) return { rows: [series], isUnsure: false }
  if (!isViewableSeries(series)) return { rows: [], isUnsure: false }
  yield
  // Half of the files of a plain stack may look like phases that lack some images.
  const isUnsure = isMoreToCome && isUneven(positions)
  return { rows: isUnsure ? [series] : yield* splitPhaseChildren(series, files, positions), isUnsure }
}

/** Frames that share their files are sorted where they are the slices of one volume. Otherwise they stay as they are stored. */
function* inDisplayOrder(files: readonly InstanceRecord[], positions: ImagesByPosition): Steps<readonly InstanceRecord[]> {
  if (!files.some(({ frames }) => frames)) return positions.flat()
  const isVolume = positions.every((images) => images.length === 1)
  return isVolume ? gatherFrames(positions.flat(), files) : (yield* orderByPosition(files)).flat()
}

/**
 * Drops all but one of several copies of an object. The first stays, unless a later one has pixels that it lacks. Where
 * a program gave all images of a series one UID, they are told apart by their numbers and positions.
 */
function* withoutCopies(instances: Iterable<InstanceRecord>): Steps<InstanceRecord[]> {
  const kept: InstanceRecord[] = []
  const indexByUid = new Map<string, number>()
  for (const instance of instances) {
    const { sopInstanceUID, instanceNumber, imagePositionPatient } = instance
    const first = kept[indexByUid.get(sopInstanceUID ?? '') ?? -1]
    const isOther = first && (first.instanceNumber !== instanceNumber || isElsewhere(first, instance))
    const uid = isOther ? `${sopInstanceUID} ${instanceNumber} ${imagePositionPatient}` : sopInstanceUID
    const index = uid === undefined ? undefined : indexByUid.get(uid)
    if (index !== undefined) {
      if (wholeness(instance) > wholeness(kept[index] as InstanceRecord)) kept[index] = instance
      continue
    }
    if (uid !== undefined) indexByUid.set(uid, kept.length)
    kept.push(instance)
    if (kept.length % RECORDS_PER_STEP === 0) yield
  }
  return kept
}

/** Whether two records state different positions. The position of a damaged copy may be unknown. */
function isElsewhere({ imagePositionPatient: position }: InstanceRecord, { imagePositionPatient: other }: InstanceRecord): boolean {
  return position !== undefined && other !== undefined && position.some((value, axis) => value !== other[axis])
}

const wholeness = ({ hasPixelData, isDamaged }: InstanceRecord): number => (hasPixelData ? (isDamaged ? 1 : 2) : 0)

/** Whether an image series can be put on screen. */
export function isViewableSeries(series: IndexSeries): boolean {
  if (isNonImageKind(series.kind)) return false
  const shown = series.instances.find(isDisplayableInstance)
  return shown !== undefined && !isNonImageModality(series.modality ?? shown.modality)
}

function* splitPhaseChildren(series: IndexSeries, files: readonly InstanceRecord[], positions: ImagesByPosition): Steps<IndexSeries[]> {
  const phases = yield* detectPhases(positions)
  if (!phases) return [series]
  return phases.images.map((images, index) => ({
    ...series,
    seriesInstanceUID: `${series.seriesInstanceUID}:phase:${index + 1}`,
    instances: files.some(({ frames }) => frames) ? gatherFrames(images, files) : images,
    phaseOf: series.seriesInstanceUID,
    phaseIndex: index + 1,
    phaseCount: phases.images.length,
    ...(phases.isTimeAlone ? { isPhaseOfTime: true as const } : {}),
  }))
}

/** The order of series in the study list. Of a series with phases, the first one is compared. */
export function compareSeries(left: IndexSeries, right: IndexSeries): number {
  const order =
    compareNumbers(left.seriesNumber, right.seriesNumber) ||
    compareTexts(left.seriesDescription, right.seriesDescription) ||
    left.instances.length - right.instances.length
  if (order !== 0 || (!left.phaseOf && !right.phaseOf)) return order
  return compareTexts(left.phaseOf ?? left.seriesInstanceUID, right.phaseOf ?? right.seriesInstanceUID)
}
