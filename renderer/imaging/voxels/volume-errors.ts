/** The failures of a volume load that callers treat differently. Any other error is a fault of the files or the machine. */

export class MprVolumeLoadCancelledError extends Error {
  override name = 'MprVolumeLoadCancelledError'
  override message = 'MPR volume load cancelled'
}

/** The decoded images do not fit into memory together. */
export class SegmentationCacheError extends Error {
  override name = 'SegmentationCacheError'
  override message = 'Image cache full — cannot prepare segmentation volume'
}

/** The files do not say where each slice lies, or say something impossible. */
export class MprGeometryError extends Error {
  override name = 'MprGeometryError'
  override message = 'Series lacks usable slice geometry for volume build'
}
