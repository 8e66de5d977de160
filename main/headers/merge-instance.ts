import { canBeSameName } from '#shared/dicom/person-name.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { canBothHold, isSameObject } from '#shared/images/listed-object.ts'

/** A disc may put people under one patient. Then the header states a name or an ID that is not his. */
function canBeSamePatient({ patientId, patientName }: InstanceRecord, header: InstanceRecord): boolean {
  return canBothHold(patientId, header.patientId) && (!patientName || !header.patientName || canBeSameName(patientName, header.patientName))
}

function withoutPatient(record: InstanceRecord): InstanceRecord {
  const { patientId: _, patientName: __, ...others } = record
  return others
}

/**
 * A record read from a file's header, laid over the one that the disc's directory gave. Where the directory means another
 * object, nothing of it may stay: its patient would lend a name to somebody else's nameless images.
 */
export function mergeInstance(fromDirectory: InstanceRecord | undefined, fromHeader: InstanceRecord): InstanceRecord {
  if (!fromDirectory || !isSameObject(fromDirectory, fromHeader)) return fromHeader
  const fitting = canBeSamePatient(fromDirectory, fromHeader) ? fromDirectory : withoutPatient(fromDirectory)
  const { kind: directoryKind, isUnread: _, isDamaged: __, ...known } = fitting
  // A header that names its class tells images from other objects better than the directory does.
  const kind = fromHeader.kind ?? (fromHeader.sopClassUID ? undefined : directoryKind)
  return {
    ...known,
    ...fromHeader,
    hasPixelData: kind === undefined && (fromHeader.hasPixelData || fromDirectory.hasPixelData),
    ...(kind ? { kind } : {}),
  }
}
