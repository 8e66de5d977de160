import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { isSameObject } from '#shared/images/listed-object.ts'

/**
 * A record read from a file's header, laid over the one that the disc's directory gave. Where the directory means another
 * object, nothing of it may stay: its patient would lend a name to somebody else's nameless images.
 */
export function mergeInstance(fromDirectory: InstanceRecord | undefined, fromHeader: InstanceRecord): InstanceRecord {
  if (!fromDirectory || !isSameObject(fromDirectory, fromHeader)) return fromHeader
  const { kind: directoryKind, isUnread: _, isDamaged: __, ...known } = fromDirectory
  // A header that names its class tells images from other objects better than the directory does.
  const kind = fromHeader.kind ?? (fromHeader.sopClassUID ? undefined : directoryKind)
  return {
    ...known,
    ...fromHeader,
    hasPixelData: kind === undefined && (fromHeader.hasPixelData || fromDirectory.hasPixelData),
    ...(kind ? { kind } : {}),
  }
}
