/** A DICOMDIR over made files: patients, studies, series and images, linked by offsets. */
import type { Attributes } from './attributes.ts'
import { elementHead, encodeDataSet, encodeItem, type Syntax } from './encode-data-set.ts'
import { completeAttributes, fileMeta } from './make-dicom.ts'

/**
 * Arranges the files as a tree, lays its records out in one flat sequence and links them by their
 * byte positions. The records are encoded twice: once to measure them and once with the positions
 * found. The record objects themselves are the keys of the maps that hold positions and
 * successors, so both passes must use the same objects in the same order.
 */
export type DicomdirFile = {
  /** Relative to the DICOMDIR's folder, with slashes. */
  readonly path: string
  /**
   * Should be the attributes the file itself was made with: both are completed by the same
   * function, so the UIDs then agree.
   */
  readonly attributes?: Attributes
}

type DicomdirOptions = {
  readonly transferSyntax?: 'implicit' | 'explicit' | 'bigEndian'
  /** The records stand in the file from last to first; only the offsets tell how they belong together. */
  readonly reversed?: boolean
}

/**
 * The list of children is filled while the tree is being built.
 */
type DirectoryRecord = { readonly attributes: Attributes; readonly children: DirectoryRecord[] }

const TRANSFER_SYNTAX_UIDS = {
  implicit: '1.2.840.10008.1.2',
  explicit: '1.2.840.10008.1.2.1',
  bigEndian: '1.2.840.10008.1.2.2',
}

/**
 * From the top down, since each level is searched among the children of the one before. The key
 * tells records apart, and the names are the attributes copied into the record.
 */
const LEVELS = [
  { type: 'PATIENT', key: 'PatientID', names: ['PatientName', 'PatientID'] },
  { type: 'STUDY', key: 'StudyInstanceUID', names: ['StudyInstanceUID', 'StudyDate', 'StudyDescription', 'ModalitiesInStudy'] },
  { type: 'SERIES', key: 'SeriesInstanceUID', names: ['SeriesInstanceUID', 'SeriesNumber', 'SeriesDescription', 'Modality'] },
] as const

export function makeDicomdir(files: readonly DicomdirFile[], options: DicomdirOptions = {}): Buffer {
  const { transferSyntax = 'explicit', reversed = false } = options
  const syntax: Syntax = { explicit: transferSyntax !== 'implicit', bigEndian: transferSyntax === 'bigEndian' }
  const meta = fileMeta(TRANSFER_SYNTAX_UIDS[transferSyntax], {
    SOPClassUID: '1.2.840.10008.1.3.10',
    SOPInstanceUID: '1.2.826.0.1.3680043.10.1.99',
  })
  const preamble = Buffer.from('DICM'.padStart(132, '\0'))

  const roots = directoryTree(files)
  // Only the places in the file are turned round; the links come from the tree and still lead from
  // the first sibling to the last.
  const records = reversed ? flatten(roots).toReversed() : flatten(roots)
  // Takes the offsets as a parameter so that it can be encoded both before and after they are
  // known. Without any files both offsets are 0.
  const opening = (offsets: Map<DirectoryRecord, number>): Buffer =>
    encodeDataSet(
      {
        FileSetID: 'TEST',
        OffsetOfFirstRootRecord: offsets.get(roots[0] as DirectoryRecord) ?? 0,
        OffsetOfLastRootRecord: offsets.get(roots.at(-1) as DirectoryRecord) ?? 0,
        FileSetConsistencyFlag: 0,
      },
      syntax,
    )
  const items = (offsets: Map<DirectoryRecord, number>): Buffer[] => {
    const next = new Map<DirectoryRecord, DirectoryRecord | undefined>()
    // Of three siblings the first points to the second, the second to the third, and the third to
    // nothing.
    for (const siblings of [roots, ...records.map((record) => record.children)]) {
      for (const [index, record] of siblings.entries()) next.set(record, siblings[index + 1])
    }
    // 0 stands for no record, and in the first pass for every record, as the map is still empty.
    const offsetOf = (record: DirectoryRecord | undefined): number => (record && offsets.get(record)) ?? 0
    return records.map((record) =>
      encodeItem(
        encodeDataSet(
          {
            OffsetOfNextRecord: offsetOf(next.get(record)),
            RecordInUseFlag: 0xffff,
            OffsetOfLowerLevelRecord: offsetOf(record.children[0]),
            ...record.attributes,
          },
          syntax,
        ),
        syntax,
      ),
    )
  }

  // The records hold each other's offsets. These have a fixed size, so a first pass with zeros tells where the records will stand.
  const offsets = new Map<DirectoryRecord, number>()
  const sequenceHead = (length: number): Buffer => elementHead(0x00041220, 'SQ', length, syntax)
  // Offsets count from the start of the file, preamble included. The head of the sequence is
  // equally long for any length, so 0 will do for measuring.
  let position = preamble.length + meta.length + opening(offsets).length + sequenceHead(0).length
  for (const [index, item] of items(offsets).entries()) {
    // Noted before the item's length is added: if the first item starts at 400 and takes 100
    // bytes, the second gets 500.
    offsets.set(records[index] as DirectoryRecord, position)
    position += item.length
  }
  const sequence = Buffer.concat(items(offsets))
  return Buffer.concat([preamble, meta, opening(offsets), sequenceHead(sequence.length), sequence])
}

function directoryTree(files: readonly DicomdirFile[]): DirectoryRecord[] {
  const roots: DirectoryRecord[] = []
  for (const { path, attributes } of files) {
    const complete = completeAttributes(attributes)
    let siblings = roots
    for (const { type, key, names } of LEVELS) {
      // The search covers only the current parent, so the same study UID under two patients makes
      // two records.
      let record = siblings.find((sibling) => sibling.attributes[key] === complete[key])
      if (!record) {
        // The first file that needs a record decides its values; later files with the same key
        // don't change them.
        const values = Object.fromEntries(names.map((name) => [name, complete[name]]))
        record = { attributes: { DirectoryRecordType: type, ...values }, children: [] }
        siblings.push(record)
      }
      siblings = record.children
    }
    // By now the siblings are the images of the series. They are not compared, so a file listed
    // twice gets two records. The path is split because each folder name is a value of its own.
    siblings.push({
      attributes: {
        DirectoryRecordType: 'IMAGE',
        ReferencedFileID: path.split('/'),
        ReferencedSOPClassUIDInFile: complete.SOPClassUID,
        ReferencedSOPInstanceUIDInFile: complete.SOPInstanceUID,
        ReferencedTransferSyntaxUIDInFile: '1.2.840.10008.1.2.1',
        InstanceNumber: complete.InstanceNumber,
      },
      children: [],
    })
  }
  return roots
}

function flatten(records: readonly DirectoryRecord[]): DirectoryRecord[] {
  // Each parent stands directly before its descendants, so in reversed order it comes after them.
  return records.flatMap((record) => [record, ...flatten(record.children)])
}
