/** The failures of a volume load that callers treat differently. Any other error is a fault of the files or the machine. */
import type { IneligibilityCode } from '#shared/studies/volume-eligibility.ts'

export class MprVolumeLoadCancelledError extends Error {
  override name = 'MprVolumeLoadCancelledError'
  override message = 'MPR volume load cancelled'
}

/** The decoded images do not fit into memory together. Despite its name it has nothing to do with segmenting. */
export class SegmentationCacheError extends Error {
  override name = 'SegmentationCacheError'
  override message = 'Image cache full — cannot prepare segmentation volume'
}

/** The slices lie so that they make no volume, or the files do not say how they lie. */
export class MprGeometryError extends Error {
  override name = 'MprGeometryError'
  override message = 'Series lacks usable slice geometry for volume build'
  /** Names the text for the user, under "mpr.errors." in the viewer's messages. */
  readonly code: IneligibilityCode | 'geometry' | 'in_colour'

  constructor(code: MprGeometryError['code'] = 'geometry') {
    super()
    this.code = code
  }
}
