/** Sorts instance records into the tree of patients, studies and series that the study list shows and the viewers open. */
import { areInOtherLetters, canBeSameName, lettersOfName } from '../dicom/person-name.ts'
import { isStudyAttachmentKind } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import type { InstanceKind } from '../images/object-kinds.ts'
import { listedObject, type ListedObject } from '../images/listed-object.ts'
import { compareNumbers, compareTexts } from '../images/record-order.ts'
import { finish, RECORDS_PER_STEP, type Steps } from '../steps.ts'
import { compareSeries, seriesRows, type IndexSeries } from './series-rows.ts'
import { markOf, plain, studyKeyOf } from './study-key.ts'

export type { IndexSeries }

export type DicomIndex = { readonly patients: readonly IndexPatient[] }

export type IndexPatient = {
  readonly patientKey: string
  readonly patientName?: string
  readonly patientId?: string
  /** Only where it tells the patient from another one in the list. */
  readonly patientBirthDate?: string
  readonly studies: readonly IndexStudy[]
}

export type IndexStudy = {
  readonly studyInstanceUID: string
  /** Names the study and its patient. Whatever is kept for a study is kept under this key. */
  readonly key: string
  readonly patientBirthDate?: string
  readonly studyDate?: string
  readonly studyTime?: string
  readonly studyDescription?: string
  readonly modality?: string
  readonly series: readonly IndexSeries[]
  readonly presentationStates: readonly StudyAttachment[]
  readonly keyObjects: readonly StudyAttachment[]
}

export type StudyAttachment = {
  readonly filePath: string
  readonly sopInstanceUID: string
  readonly seriesInstanceUID: string
  readonly label?: string
  /** Identifies the object in the file. The host asks for it when the file is read. */
  readonly listed: ListedObject
}

/** With this many records or more, it takes noticeable time to put a series in order. */
export const LONG_SERIES = 5000
/**
 * A long series that still grows is put in order only now and then. For each record it rests this long, so that the
 * page has most of its time for the user.
 */
const REST_MS = 0.05

type IndexBuilder = {
  /**
   * Takes records in, each in place of the one with the same path, and answers the new index. Only the series, studies
   * and patients that they touch are made anew; all others stay the same objects. Where more records are to follow
   * soon, the row of a long series may lag behind.
   */
  apply(records: Iterable<InstanceRecord>, isMoreToCome?: boolean): DicomIndex
  /** Does the same as `apply` with pauses. One call must end before the next begins. */
  applyInSteps(records: Iterable<InstanceRecord>, isMoreToCome?: boolean): Steps<DicomIndex>
}

/** Records of one study that are listed together: a series, or all attachments of one kind. */
type Group = {
  readonly study: Study
  readonly uid: string
  readonly kind?: InstanceKind
  /** The records by path, in the order in which they were found. */
  readonly records: Map<string, InstanceRecord>
  /** While a long series still grows, its rows are not made anew before this time. */
  restsUntil: number
  /** The identifier that its rows have or begin with. */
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
  /** Whether a header has followed what a DICOMDIR told of him. */
  isRead?: boolean
  rows: readonly IndexPatient[]
}

export function buildDicomIndex(instances: Iterable<InstanceRecord>): DicomIndex {
  return createIndexBuilder().apply(instances)
}

export function createIndexBuilder(): IndexBuilder {
  /** By their keys. A patient has several where a DICOMDIR and the headers spell the name differently. */
  const patients = new Map<string, Patient>()
  /** The keys of patients by ID and name as the files have them, since all images of a patient repeat these. */
  const patientKeys = new Map<string, string>()
  const groupByPath = new Map<string, Group>()
  /**
   * The groups of each series UID. There are several when documents share the UID of images, or when a series stands
   * under two studies.
   */
  const groupsByUid = new Map<string, Group[]>()
  /** The groups whose rows are older than their records. */
  const changed = new Set<Group>()
  /** Those that are to be looked at again once no more records come. */
  const unsure = new Set<Group>()
  let index: DicomIndex = { patients: [] }

  /** Takes the groups whose rows are to be made anew now. */
  function takeChanged(isMoreToCome: boolean): Group[] {
    if (!isMoreToCome) for (const group of unsure) changed.add(group)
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
    const patientKey = getOrMake(patientKeys, `${instance.patientId ?? ''}\0${instance.patientName ?? ''}`, () => patientKeyOf(instance))
    const patient = getOrMake(patients, patientKey, () => ({ key: patientKey, studies: new Map(), rows: [] }))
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

  /**
   * Call before the header of a file takes the place of what a DICOMDIR told of it. Where both have the same ID and spell one
   * name, they mean one patient. Otherwise the series would leave for another patient one by one, each when its header is read.
   * The ID alone does not tell: programs that write discs put people with one ID under the first one's name. Where a DICOMDIR has lost
   * the letters of a name, it is that in the first header.
   */
  function notePatient({ patient }: Study, listed: InstanceRecord | undefined, header: InstanceRecord): void {
    if (!listed?.isUnread || header.isUnread || !listed.patientId || listed.patientId !== header.patientId) return
    const key = patientKeyOf(header)
    const isFirst = !patient.isRead
    patient.isRead = true
    if (patients.has(key)) return
    const names = [listed.patientName, header.patientName] as const
    if (canBeSameName(...names) || (isFirst && areInOtherLetters(...names))) patients.set(key, patient)
  }

  function* applyInSteps(records: Iterable<InstanceRecord>, isMoreToCome = false): Steps<DicomIndex> {
    let taken = 0
    for (const instance of records) {
      if (++taken % RECORDS_PER_STEP === 0) yield
      const before = groupByPath.get(instance.filePath)
      if (before) notePatient(before.study, before.records.get(instance.filePath), instance)
      const group = groupFor(instance)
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
      const isUnsure = yield* readGroup(group, isMoreToCome)
      if (isUnsure) unsure.add(group)
      else unsure.delete(group)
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
    const rowsOfTouched = () => [...touchedPatients].flatMap(({ rows }) => rows)
    const replaced = new Set(rowsOfTouched())
    for (const patient of touchedPatients) patient.rows = patientRows(patient)
    const kept = replaced.size === 0 ? index.patients : index.patients.filter((row) => !replaced.has(row))
    index = { patients: mergeSorted(kept, rowsOfTouched().toSorted(comparePatients), comparePatients) }
    return index
  }

  return { applyInSteps, apply: (records, isMoreToCome) => finish(applyInSteps(records, isMoreToCome)) }
}

/** The record that was found first. Groups, studies and records stand in the order in which they were found. */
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

/**
 * Merges two sorted lists. The second one is short, so each of its rows is looked up in the long one instead of
 * comparing all rows.
 */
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

/**
 * Devices that do not say that they write Turkish make Iþýk of Işık. With one ID, such letters are taken for one another, and Y for I, since
 * an Ý may also be a Y with an accent.
 */
function patientKeyOf({ patientId, patientName }: InstanceRecord): string {
  const [id, name] = [plain(patientId), lettersOfName(patientName)]
  return [id, id ? name.replaceAll('Þ', 'S').replaceAll('Ð', 'G').replaceAll('Y', 'I') : name].filter(Boolean).join(' | ') || 'Unknown'
}

/** Answers whether the rows may be others once all records are there. */
function* readGroup(group: Group, isMoreToCome: boolean): Steps<boolean> {
  const { kind } = group
  if (isStudyAttachmentKind(kind)) {
    group.attachments = attachmentsOf(group.records.values())
    return false
  }
  const { rows, isUnsure } = yield* seriesRows(group.rowUid, group.records.values(), kind, isMoreToCome)
  group.rows = rows
  return isUnsure
}

/**
 * Gives the rows of groups with one series UID identifiers that tell them apart, whichever group was found first.
 * Otherwise a cell could go on with the images of another study. Answers the groups whose rows got another identifier.
 */
function nameRows(groups: readonly Group[]): Group[] {
  const listed = groups.filter(({ rows }) => rows.length > 0)
  const rowsOfStudy = new Map<Study, number>()
  for (const { study } of listed) rowsOfStudy.set(study, (rowsOfStudy.get(study) ?? 0) + 1)
  const renamed: Group[] = []
  for (const group of listed) {
    const { uid, kind, study, rowUid } = group
    const isAlone = rowsOfStudy.get(study) === 1
    const name = uid + (kind && !isAlone ? `:${kind}` : '') + (rowsOfStudy.size > 1 ? `:${markOf(`${study.uid} ${study.patient.key}`)}` : '')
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

/** Files are found in another order each time, while the first attachment decides what the user sees. */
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
  for (const instance of [...instances].toSorted(compareAttachments)) {
    const { filePath, sopInstanceUID, seriesInstanceUID, seriesDescription } = instance
    if (!sopInstanceUID || !seriesInstanceUID) continue
    const label = seriesDescription?.trim()
    attachments.push({ filePath, sopInstanceUID, seriesInstanceUID, ...(label ? { label } : {}), listed: listedObject(instance) })
  }
  return attachments
}

function studyRow(study: Study): IndexStudy | undefined {
  const groups = [...study.groups.values()]
  // Phases stay behind each other, though some may lack images.
  const series = groups.map(({ rows }) => rows).filter((rows) => rows.length > 0).toSorted(([a], [b]) => compareSeries(a!, b!)).flat()
  const presentationStates = study.groups.get('presentationState')?.attachments ?? []
  const keyObjects = study.groups.get('keyObject')?.attachments ?? []
  if (series.length + presentationStates.length + keyObjects.length === 0) return undefined
  return { studyInstanceUID: study.uid, ...describeStudy(study, groups, series), series, presentationStates, keyObjects }
}

/** Describes a study by its first images: reports and the like may leave these values out, or come from another device. */
function describeStudy({ uid }: Study, groups: readonly Group[], series: readonly IndexSeries[]): Pick<IndexStudy, 'key' | 'patientBirthDate' | 'studyDate' | 'studyTime' | 'studyDescription' | 'modality'> {
  const images = series.filter(({ kind }) => !kind)
  const firstRecords = [...images.map(({ instances }) => instances[0]), ...groups.map(({ records }) => records.values().next().value)]
  const read = firstRecords.filter((record) => record && !record.isUnread)
  return {
    key: studyKeyOf(uid, read.find((record) => record?.patientBirthDate) ?? read[0]),
    patientBirthDate: digitsOf(firstRecords.find((record) => record?.patientBirthDate?.trim())?.patientBirthDate)?.trim(),
    studyDate: firstRecords.find((record) => record?.studyDate)?.studyDate,
    studyTime: firstRecords.find((record) => record?.studyTime)?.studyTime,
    studyDescription: firstRecords.find((record) => record?.studyDescription)?.studyDescription,
    modality: firstRecords.find((record) => record?.modality)?.modality,
  }
}

/** Older machines write 1999.05.24, 1999-05-24 and 14:30:00, which would not stand in order among dates and times of today's form. */
const digitsOf = (text: string | undefined) => text?.replaceAll(/[-.:]/g, '')

/**
 * Where an ID or a name is missing, namesakes would stand under one heading like earlier and later images of one person. Birth dates that
 * differ make several patients of them.
 */
function patientRows(patient: Patient): readonly IndexPatient[] {
  const studies = rowsOf(patient.studies.values()).toSorted(
    (left, right) =>
      compareTexts(digitsOf(right.studyDate), digitsOf(left.studyDate)) ||
      compareTexts(digitsOf(right.studyTime), digitsOf(left.studyTime)) ||
      compareTexts(left.studyDescription, right.studyDescription) ||
      // Files are found in another order each time, but a folder that is opened again must look the same.
      compareTexts(left.studyInstanceUID, right.studyInstanceUID),
  )
  if (studies.length === 0) return []
  // Of several spellings that of the newest study counts, in whatever order its files were found. A DICOMDIR often spells names poorly.
  const images = studies.flatMap(({ series }) => series.map(({ instances }) => instances[0]))
  const { patientName, patientId } = images.find((image) => !image?.isUnread) ?? images[0] ?? [...patient.studies.values()].map(firstRecord).find(Boolean) ?? {}
  const birthDates = new Set(studies.flatMap(({ patientBirthDate = [] }) => patientBirthDate))
  if (birthDates.size < 2 || (patientName?.trim() && patientId?.trim())) return [{ patientKey: patient.key, patientName, patientId, studies }]
  return [...birthDates, undefined].flatMap((patientBirthDate) => {
    const own = studies.filter((study) => study.patientBirthDate === patientBirthDate)
    return own.length > 0 ? { patientKey: `${patient.key} | ${patientBirthDate ?? ''}`, patientName, patientId, patientBirthDate, studies: own } : []
  })
}

function comparePatients(left: IndexPatient, right: IndexPatient): number {
  return compareTexts(left.patientName, right.patientName) || compareTexts(left.patientId, right.patientId) || compareTexts(left.patientBirthDate, right.patientBirthDate)
}
