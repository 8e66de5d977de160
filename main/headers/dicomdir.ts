/** What a disc's directory file says of the files that it names, before any of them is read. */
import { readFile, stat } from 'node:fs/promises'
import path from 'node:path'
import { type DicomDataSet, eachItem, parseDicomFile, uint32At } from '#shared/dicom/dicom-data-set.ts'
import { getBytes, getNumber, getString, getStringArray, getUint16 } from '#shared/dicom/dicom-values.ts'
import { resolveInstanceKind } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { systemPath } from '../../workers/header-parse/raw-names.ts'
import { startStretch } from '../core/host-stretch.ts'
import { createFileFinder } from './file-finder.ts'

/** A folder with a larger directory shows its first images sooner when it is walked. */
const MAX_DICOMDIR_BYTES = 16 * 1024 * 1024

const DIRECTORY_RECORDS = 0x00041220
const NEXT_RECORD = 0x00041400
const IN_USE = 0x00041410
const FIRST_RECORD_BELOW = 0x00041420
const RECORD_TYPE = 0x00041430
const FILE_ID = 0x00041500
const MODALITIES_IN_STUDY = 0x00080061

/** The tags under which a directory record states each field. The last three exist in directories alone. */
const FIELDS = new Map<number, keyof Description>([
  [0x00100010, 'patientName'],
  [0x00100020, 'patientId'],
  [0x0020000d, 'studyInstanceUID'],
  [0x00080020, 'studyDate'],
  [0x00080030, 'studyTime'],
  [0x00081030, 'studyDescription'],
  [0x00080050, 'accessionNumber'],
  [0x0020000e, 'seriesInstanceUID'],
  [0x0008103e, 'seriesDescription'],
  [0x00200011, 'seriesNumber'],
  [0x00080060, 'modality'],
  // Those of the whole study, which stand in for the modality that a series does not state.
  [MODALITIES_IN_STUDY, 'modality'],
  [0x00200013, 'instanceNumber'],
  [0x00041510, 'sopClassUID'],
  [0x00041511, 'sopInstanceUID'],
  [0x00041512, 'transferSyntaxUID'],
])
const NUMBERS: ReadonlySet<keyof Description> = new Set(['seriesNumber', 'instanceNumber'])

export type DicomdirContents = {
  /** One record for each file that exists, in the order of the directory. */
  readonly records: readonly InstanceRecord[]
  /** Files that the directory names and the disc lacks. */
  readonly missingFiles: readonly Pick<InstanceRecord, 'filePath' | 'sopInstanceUID' | 'seriesInstanceUID'>[]
}

/** Reads the list of files that a disc brings along. Fails when it cannot be read. */
export async function readDicomdir(dicomdir: string, scannedFolder: string): Promise<DicomdirContents> {
  const filePath = systemPath(dicomdir)
  if ((await stat(filePath)).size > MAX_DICOMDIR_BYTES) throw new Error('This DICOMDIR is too large')
  const file = parseDicomFile(await readFile(filePath))
  const entries = file ? await readEntries(file) : []
  // File names count from the directory's own folder; some discs keep it in a subfolder and count from the top.
  const ownFolder = path.dirname(dicomdir)
  const contents = await locate(entries, ownFolder)
  return contents.records.length > 0 || ownFolder === scannedFolder ? contents : locate(entries, scannedFolder)
}

type Description = Omit<InstanceRecord, 'filePath' | 'hasPixelData'>
type Entry = { readonly fileId: readonly string[]; readonly record: Description }

async function locate(entries: readonly Entry[], base: string): Promise<DicomdirContents> {
  const finder = createFileFinder(base)
  const stretch = startStretch()
  const records = new Map<string, InstanceRecord>()
  const missingFiles: DicomdirContents['missingFiles'][number][] = []
  for (const { fileId, record } of entries) {
    const { sopInstanceUID, seriesInstanceUID } = record
    if (stretch.isOver()) await stretch.next()
    // Some discs were mastered with the drive letter of the writer's own drive.
    const names = /^[a-z]:$/i.test(fileId[0] ?? '') ? fileId.slice(1) : fileId
    const filePath = await finder.find(names)
    if (!filePath) missingFiles.push({ filePath: path.join(base, ...names), sopInstanceUID, seriesInstanceUID })
    else if (!records.has(filePath)) records.set(filePath, { filePath, ...record, hasPixelData: record.kind === undefined })
  }
  return { records: [...records.values()], missingFiles }
}

/** The images and other objects that the viewer lists, each with what the records above it say. */
async function readEntries(file: DicomDataSet): Promise<Entry[]> {
  const stretch = startStretch()
  const items: DicomDataSet[] = []
  for (const item of eachItem(file, DIRECTORY_RECORDS)) {
    if (stretch.isOver()) await stretch.next()
    items.push(item)
  }
  const below = await linkRecords(items)
  const isBelow = new Set([...below.values()].flat())
  const waiting = items.filter((item) => !isBelow.has(item)).map((item) => ({ item, above: {} as Description }))
  waiting.reverse()
  const entries: Entry[] = []
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    if (stretch.isOver()) await stretch.next()
    const { item, above } = next
    if (getUint16(item, IN_USE) === 0) continue
    const record = { ...above, ...describe(item) }
    for (const child of (below.get(item) ?? []).toReversed()) waiting.push({ item: child, above: record })
    const fileId = getStringArray(item, FILE_ID)?.flatMap((part) => part.split('/')).filter((part) => part !== '')
    const isListed = getString(item, RECORD_TYPE)?.toUpperCase() === 'IMAGE' || record.kind !== undefined
    // A record without both UIDs does not say to which series its file belongs; the file's own header will.
    if (!fileId || !isListed || !record.studyInstanceUID || !record.seriesInstanceUID) continue
    entries.push({ fileId, record: { ...record, directoryRecordOrder: entries.length + 1, isUnread: true } })
  }
  return entries
}

/**
 * The records below each record, as the directory's own links say: the order in the file says nothing, and following
 * it could give a patient somebody else's images. Only a directory without any links is read in order.
 */
async function linkRecords(items: readonly DicomDataSet[]): Promise<Map<DicomDataSet, DicomDataSet[]>> {
  const stretch = startStretch()
  const byOffset = new Map(items.map((item) => [item.itemOffset, item]))
  const linkedFrom = (item: DicomDataSet, tag: number) => {
    const bytes = getBytes(item, tag)
    return bytes?.length === 4 ? byOffset.get(uint32At(bytes, 0, item.syntax.bigEndian)) : undefined
  }
  const below = new Map<DicomDataSet, DicomDataSet[]>()
  const linked = new Set<DicomDataSet>()
  for (const item of items) {
    if (stretch.isOver()) await stretch.next()
    const children: DicomDataSet[] = []
    for (let child = linkedFrom(item, FIRST_RECORD_BELOW); child && !linked.has(child); child = linkedFrom(child, NEXT_RECORD)) {
      linked.add(child)
      children.push(child)
    }
    if (children.length > 0) below.set(item, children)
  }
  return below.size > 0 ? below : linkInOrder(items)
}

function linkInOrder(items: readonly DicomDataSet[]): Map<DicomDataSet, DicomDataSet[]> {
  const levels = ['PATIENT', 'STUDY', 'SERIES']
  const below = new Map<DicomDataSet, DicomDataSet[]>()
  const open: DicomDataSet[] = []
  for (const item of items) {
    const level = levels.indexOf(getString(item, RECORD_TYPE) ?? '')
    if (level !== -1) open.length = Math.min(open.length, level)
    const parent = open.at(-1)
    if (parent) below.get(parent)?.push(item)
    if (level === -1) continue
    open.push(item)
    below.set(item, [])
  }
  return below
}

function describe(item: DicomDataSet): Partial<Description> {
  const values: Partial<Record<keyof Description, string | number>> = {}
  for (const tag of item.elements.keys()) {
    const field = FIELDS.get(tag)
    const value = field && (NUMBERS.has(field) ? getNumber(item, tag) : getString(item, tag))
    // Of a study's several modalities, nothing says which is that of a series.
    if (value === undefined || (tag === MODALITIES_IN_STUDY && String(value).includes('\\'))) continue
    values[field as keyof Description] ??= value
  }
  const described = values as Partial<Description>
  const kind = resolveInstanceKind(described.sopClassUID, described.transferSyntaxUID)
  return kind ? { ...described, kind } : described
}
