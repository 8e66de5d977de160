import type { InstanceRecord } from '#shared/images/instance-record.ts'

/** A record read from a file's header, laid over the one that the disc's directory gave. */
export function mergeInstance(fromDirectory: InstanceRecord | undefined, fromHeader: InstanceRecord): InstanceRecord {
  if (!fromDirectory) return fromHeader
  const { kind: directoryKind, ...known } = fromDirectory
  // A header that names its class tells images from other objects better than the directory does.
  const kind = fromHeader.kind ?? (fromHeader.sopClassUID ? undefined : directoryKind)
  return {
    ...known,
    ...fromHeader,
    hasPixelData: kind === undefined && (fromHeader.hasPixelData || fromDirectory.hasPixelData),
    ...(kind ? { kind } : {}),
  }
}
