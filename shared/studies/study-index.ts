/** Instance records as the tree of patients, studies and series that the browser lists and the viewers open. */
import { isDisplayableInstance, isNonImageKind, isNonImageModality, isStudyAttachmentKind } from '../images/instance-predicates.ts'
import type { InstanceKind, InstanceRecord, SeriesRowKind } from '../images/instance-record.ts'
import { detectPhases } from '../images/phase-split.ts'
import { compareNumbers, compareTexts } from '../images/record-order.ts'
import { orderByPosition, type ImagesByPosition } from '../images/slice-order.ts'
import { finish, RECORDS_PER_STEP, type Steps } from '../steps.ts'

export type DicomIndex = { readonly patients: readonly IndexPatient[] }

export type IndexPatient = {
  readonly patientKey: string
  readonly patientName?: string
  readonly patientId?: string
  readonly studies: readonly IndexStudy[]
}

export type IndexStudy = {
  readonly studyInstanceUID: string
  readonly studyDate?: string
  readonly studyDescription?: string
  readonly modality?: string
  readonly series: readonly IndexSeries[]
  readonly presentationStates: readonly StudyAttachment[]
  readonly keyObjects: readonly StudyAttachment[]
}

export type IndexSeries = {
  /** The row's own and no other's: a phase's is its parent's, ":phase:" and the phase's number. */
  readonly seriesInstanceUID: string
  readonly seriesDescription?: string
  readonly seriesNumber?: number
  readonly modality?: string
  /** Absent for images. */
  readonly kind?: SeriesRowKind
  /** In display order. */
  readonly instances: readonly InstanceRecord[]
  /** Phases only: the series that was split, the phase's number from 1, and how many there are. */
  readonly phaseOf?: string
  readonly phaseIndex?: number
  readonly phaseCount?: number
}

type StudyAttachment = {
  readonly filePath: string
  readonly sopInstanceUID: string
  readonly seriesInstanceUID: string
  readonly label?: string
}

/** From so many records on, a series costs more than a moment to put in order. */
export const LONG_SERIES = 5000
/** One that still grows rests between times for this long for each record, so that the page has most of its time for the user. */
const REST_MS = 0.05

type IndexBuilder = {
  /**
   * Lays records over those with the same paths and answers the new index. Only the series, studies and patients that
   * they touch are made anew; all others stay the same objects. Where more is to follow soon, a long series may lag behind.
   */
  apply(records: Iterable<InstanceRecord>, isMoreToCome?: boolean): DicomIndex
  /** The same. One call ends before the next begins. */
  applyInSteps(records: Iterable<InstanceRecord>, isMoreToCome?: boolean): Steps<DicomIndex>
}

/** Records of one study that are listed together: a series, or all attachments of one kind. */
type Group = {
  readonly study: Study
  readonly uid: string
  readonly kind?: InstanceKind
  /** By path, in the order in which they were met. */
  readonly records: Map<string, InstanceRecord>
  /** A long one that still grows stays as it is until then. */
  restsUntil: number
  /** Of its rows. */
  rowUid: string
  rows: readonly IndexSeries[]
  attachments: readonly StudyAttachment[]
}

type Study = {
  readonly patient: Patient
  readonly uid: string
  readonly groups: Map<string, Group>
  row?: IndexStudy
}

type Patient = {
  readonly key: string
  readonly studies: Map<string, Study>
  row?: IndexPatient
}

export function buildDicomIndex(instances: Iterable<InstanceRecord>): DicomIndex {
  return createIndexBuilder().apply(instances)
}

export function createIndexBuilder(): IndexBuilder {
  const patients = new Map<string, Patient>()
  const groupByPath = new Map<string, Group>()
  /** More than one when documents share the series UID of images, or when it stands under two studies. */
  const groupsByUid = new Map<string, Group[]>()
  /** The groups that the index lags behind. */
  const changed = new Set<Group>()
  let index: DicomIndex = { patients: [] }

  /** Answers the groups that are to be made anew now. */
  function takeChanged(isMoreToCome: boolean): Group[] {
    const due: Group[] = []
    const now = Date.now()
    for (const group of changed) {
      const { size } = group.records
      if (isMoreToCome && size >= LONG_SERIES && now < group.restsUntil) continue
      group.restsUntil = now + size * REST_MS
      due.push(group)
      changed.delete(group)
    }
    return due
  }

  /** The group that a record belongs to, made on first use. */
  function groupFor(instance: InstanceRecord): Group | undefined {
    const { studyInstanceUID, seriesInstanceUID, kind } = instance
    if (!studyInstanceUID || !seriesInstanceUID) return undefined
    const patientKey = patientKeyOf(instance)
    const patient = getOrMake(patients, patientKey, () => ({ key: patientKey, studies: new Map() }))
    const study = getOrMake(patient.studies, studyInstanceUID, () => ({
      patient,
      uid: studyInstanceUID,
      groups: new Map(),
    }))
    const groupKey = isStudyAttachmentKind(kind) ? kind : `${seriesInstanceUID}:${kind ?? ''}`
    return getOrMake(study.groups, groupKey, () => {
      const group: Group = { study, uid: seriesInstanceUID, kind, records: new Map(), restsUntil: 0, rowUid: seriesInstanceUID, rows: [], attachments: [] }
      if (!isStudyAttachmentKind(kind)) getOrMake(groupsByUid, seriesInstanceUID, () => []).push(group)
      return group
    })
  }

  function* applyInSteps(records: Iterable<InstanceRecord>, isMoreToCome = false): Steps<DicomIndex> {
    let taken = 0
    for (const instance of records) {
      if (++taken % RECORDS_PER_STEP === 0) yield
      const group = groupFor(instance)
      const before = groupByPath.get(instance.filePath)
      if (before && before !== group) {
        before.records.delete(instance.filePath)
        changed.add(before)
      }
      if (group) {
        group.records.set(instance.filePath, instance)
        groupByPath.set(instance.filePath, group)
        changed.add(group)
      } else groupByPath.delete(instance.filePath)
    }
    const touched = takeChanged(isMoreToCome)
    if (touched.length === 0) return index

    const studies = new Set<Study>()
    for (const group of touched) {
      yield* readGroup(group)
      studies.add(group.study)
    }
    for (const uid of new Set(touched.map((group) => group.uid))) {
      for (const { study } of nameRows(groupsByUid.get(uid) ?? [])) studies.add(study)
    }
    const touchedPatients = new Set<Patient>()
    for (const study of studies) {
      study.row = studyRow(study)
      touchedPatients.add(study.patient)
    }
    const replaced = new Set(rowsOf(touchedPatients))
    for (const patient of touchedPatients) patient.row = patientRow(patient)
    const kept = replaced.size === 0 ? index.patients : index.patients.filter((row) => !replaced.has(row))
    index = { patients: mergeSorted(kept, rowsOf(touchedPatients).toSorted(comparePatients), comparePatients) }
    return index
  }

  return { applyInSteps, apply: (records, isMoreToCome) => finish(applyInSteps(records, isMoreToCome)) }
}

/** The record that was met first; groups, studies and records stand in the order in which they were met. */
function firstRecord(study: Study): InstanceRecord | undefined {
  for (const { records } of study.groups.values()) for (const instance of records.values()) return instance
  return undefined
}

function getOrMake<K, V>(map: Map<K, V>, key: K, make: () => V): V {
  let value = map.get(key)
  if (value === undefined) map.set(key, (value = make()))
  return value
}

function rowsOf<R>(nodes: Iterable<{ readonly row?: R }>): R[] {
  const rows: R[] = []
  for (const { row } of nodes) if (row !== undefined) rows.push(row)
  return rows
}

/** Two sorted lists as one. The second is short against the first, which must not be compared through. */
function mergeSorted<R>(long: readonly R[], short: readonly R[], compare: (left: R, right: R) => number): R[] {
  const merged: R[] = []
  let taken = 0
  for (const row of short) {
    let low = taken
    let high = long.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (compare(long[middle] as R, row) <= 0) low = middle + 1
      else high = middle
    }
    while (taken < low) merged.push(long[taken++] as R)
    merged.push(row)
  }
  while (taken < long.length) merged.push(long[taken++] as R)
  return merged
}

/** DOE^JOHN and DOE^JOHN^^^ are one name: each device writes it in its own way. */
const EMPTY_NAME_PARTS = /[\s^]+(?==|$)/g

function patientKeyOf({ patientId, patientName }: InstanceRecord): string {
  const parts = [patientId, patientName?.replaceAll(EMPTY_NAME_PARTS, '')].map((part) => part?.replaceAll(/\s+/g, ' ').trim()).filter(Boolean)
  return parts.join(' | ') || 'Unknown'
}

function* readGroup(group: Group): Steps<void> {
  const { kind } = group
  if (isStudyAttachmentKind(kind)) group.attachments = attachmentsOf(group.records.values())
  else group.rows = yield* seriesRows(group, kind)
}

/**
 * Gives the rows of groups with one series UID identifiers that tell them apart, whichever was found first: a cell must
 * never go on with another study's images. Answers the groups whose rows got another one.
 */
function nameRows(groups: readonly Group[]): Group[] {
  const listed = groups.filter(({ rows }) => rows.length > 0)
  const rowsOfStudy = new Map<Study, number>()
  for (const { study } of listed) rowsOfStudy.set(study, (rowsOfStudy.get(study) ?? 0) + 1)
  const renamed: Group[] = []
  for (const group of listed) {
    const { uid, kind, study, rowUid } = group
    const isAlone = rowsOfStudy.get(study) === 1
    const name = uid + (kind && !isAlone ? `:${kind}` : '') + (rowsOfStudy.size > 1 ? `:${markOf(study)}` : '')
    if (name === rowUid) continue
    group.rowUid = name
    group.rows = group.rows.map((row) => ({
      ...row,
      seriesInstanceUID: name + row.seriesInstanceUID.slice(rowUid.length),
      ...(row.phaseOf ? { phaseOf: name } : {}),
    }))
    renamed.push(group)
  }
  return renamed
}

/** Tells a patient's study from others, but not who the patient is. */
function markOf({ uid, patient }: Study): string {
  let mark = 0
  for (const character of `${uid} ${patient.key}`) mark = (Math.imul(mark, 31) + character.charCodeAt(0)) >>> 0
  return mark.toString(36)
}

/** Files are met in another order each time; which of them comes first decides what the user sees. */
function compareAttachments(left: InstanceRecord, right: InstanceRecord): number {
  return (
    compareNumbers(left.seriesNumber, right.seriesNumber) ||
    compareNumbers(left.instanceNumber, right.instanceNumber) ||
    compareTexts(left.sopInstanceUID, right.sopInstanceUID) ||
    compareTexts(left.filePath, right.filePath)
  )
}

function attachmentsOf(instances: Iterable<InstanceRecord>): StudyAttachment[] {
  const attachments: StudyAttachment[] = []
  for (const { filePath, sopInstanceUID, seriesInstanceUID, seriesDescription } of [...instances].toSorted(compareAttachments)) {
    if (!sopInstanceUID || !seriesInstanceUID) continue
    const label = seriesDescription?.trim()
    attachments.push({ filePath, sopInstanceUID, seriesInstanceUID, ...(label ? { label } : {}) })
  }
  return attachments
}

/** The rows of one series: itself, its phases, or nothing when it has nothing to show. */
function* seriesRows({ rowUid, records }: Group, kind: SeriesRowKind | undefined): Steps<IndexSeries[]> {
  const unique = yield* withoutCopies(records.values())
  const positions = yield* orderByPosition(kind ? unique : unique.filter(isDisplayableInstance))
  yield
  const instances = positions.flat()
  // Not the one met first: that is another one each time.
  const [first] = instances
  if (!first) return []
  const series: IndexSeries = {
    seriesInstanceUID: rowUid,
    seriesDescription: first.seriesDescription,
    seriesNumber: first.seriesNumber,
    modality: first.modality,
    ...(kind ? { kind } : {}),
    instances,
  }
  if (kind) return [series]
  yield
  return isViewableSeries(series) ? yield* splitPhaseChildren(series, positions) : []
}

/**
 * Of several copies of one object the first stays, unless a later one has pixels that it lacks. Some programs give all
 * images of a series one UID when they remove the patient's name; those are told apart by their numbers and places.
 */
function* withoutCopies(instances: Iterable<InstanceRecord>): Steps<InstanceRecord[]> {
  const kept: InstanceRecord[] = []
  const placeByUid = new Map<string, number>()
  for (const instance of instances) {
    const { sopInstanceUID, instanceNumber, imagePositionPatient } = instance
    const first = kept[placeByUid.get(sopInstanceUID ?? '') ?? -1]
    const isOther = first && (first.instanceNumber !== instanceNumber || isElsewhere(first, instance))
    const uid = isOther ? `${sopInstanceUID} ${instanceNumber} ${imagePositionPatient}` : sopInstanceUID
    const place = uid === undefined ? undefined : placeByUid.get(uid)
    if (place !== undefined) {
      if (wholeness(instance) > wholeness(kept[place] as InstanceRecord)) kept[place] = instance
      continue
    }
    if (uid !== undefined) placeByUid.set(uid, kept.length)
    kept.push(instance)
    if (kept.length % RECORDS_PER_STEP === 0) yield
  }
  return kept
}

/** Of a damaged copy the place may be unknown. */
function isElsewhere({ imagePositionPatient: place }: InstanceRecord, { imagePositionPatient: other }: InstanceRecord): boolean {
  return place !== undefined && other !== undefined && place.some((value, axis) => value !== other[axis])
}

const wholeness = ({ hasPixelData, isDamaged }: InstanceRecord): number => (hasPixelData ? (isDamaged ? 1 : 2) : 0)

/** Whether an image series can be put on screen. */
export function isViewableSeries(series: IndexSeries): boolean {
  if (isNonImageKind(series.kind)) return false
  const shown = series.instances.find(isDisplayableInstance)
  return shown !== undefined && !isNonImageModality(series.modality ?? shown.modality)
}

function* splitPhaseChildren(series: IndexSeries, positions: ImagesByPosition): Steps<IndexSeries[]> {
  const phases = yield* detectPhases(positions)
  if (!phases) return [series]
  return phases.map((instances, index) => ({
    ...series,
    seriesInstanceUID: `${series.seriesInstanceUID}:phase:${index + 1}`,
    instances,
    phaseOf: series.seriesInstanceUID,
    phaseIndex: index + 1,
    phaseCount: phases.length,
  }))
}

function studyRow(study: Study): IndexStudy | undefined {
  const groups = [...study.groups.values()]
  const series = groups.flatMap((group) => group.rows).toSorted(compareSeries)
  const presentationStates = study.groups.get('presentationState')?.attachments ?? []
  const keyObjects = study.groups.get('keyObject')?.attachments ?? []
  if (series.length + presentationStates.length + keyObjects.length === 0) return undefined
  return { studyInstanceUID: study.uid, ...describeStudy(groups, series), series, presentationStates, keyObjects }
}

/** By its first images: what else lies there may leave out what the study is, or be the work of another device. */
function describeStudy(groups: readonly Group[], series: readonly IndexSeries[]): Pick<IndexStudy, 'studyDate' | 'studyDescription' | 'modality'> {
  const images = series.filter(({ kind }) => !kind)
  const firstRecords = [...images.map(({ instances }) => instances[0]), ...groups.map(({ records }) => records.values().next().value)]
  return {
    studyDate: firstRecords.find((record) => record?.studyDate)?.studyDate,
    studyDescription: firstRecords.find((record) => record?.studyDescription)?.studyDescription,
    modality: firstRecords.find((record) => record?.modality)?.modality,
  }
}

function compareSeries(left: IndexSeries, right: IndexSeries): number {
  const order =
    compareNumbers(left.seriesNumber, right.seriesNumber) ||
    compareTexts(left.seriesDescription, right.seriesDescription) ||
    left.instances.length - right.instances.length
  if (order !== 0 || (!left.phaseOf && !right.phaseOf)) return order
  return (
    compareTexts(left.phaseOf ?? left.seriesInstanceUID, right.phaseOf ?? right.seriesInstanceUID) ||
    (left.phaseIndex ?? 0) - (right.phaseIndex ?? 0)
  )
}

function patientRow(patient: Patient): IndexPatient | undefined {
  const studies = rowsOf(patient.studies.values()).toSorted(
    (left, right) =>
      compareTexts(right.studyDate, left.studyDate) ||
      compareTexts(left.studyDescription, right.studyDescription) ||
      // Files are met in another order each time; a folder opened again still looks the same.
      compareTexts(left.studyInstanceUID, right.studyInstanceUID),
  )
  if (studies.length === 0) return undefined
  const first = [...patient.studies.values()].map(firstRecord).find(Boolean)
  const { patientName, patientId } = first ?? {}
  return { patientKey: patient.key, patientName, patientId, studies }
}

function comparePatients(left: IndexPatient, right: IndexPatient): number {
  return compareTexts(left.patientName, right.patientName) || compareTexts(left.patientId, right.patientId)
}
