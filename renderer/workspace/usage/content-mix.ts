/*
 * Sums up a source as yes-or-no flags for the usage statistics. The kinds come from one pass over
 * the records, while phases are looked for in the index.
 */
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import type { InstanceKind } from '#shared/images/object-kinds.ts'
import type { DicomIndex } from '#shared/studies/study-index.ts'
import type { ContentMix } from '../../analytics/index.ts'

const hasPhases = (index: DicomIndex) =>
  index.patients.some(({ studies }) => studies.some(({ series }) => series.some(({ phaseOf }) => phaseOf !== undefined)))

/** What a source holds besides plain images. */
export function computeContentMix(instances: Iterable<InstanceRecord>, index: DicomIndex): ContentMix {
  // The kind `document` sets `hasReport`, whereas the kind `report` sets `hasSr`. Without records,
  // each flag taken from this set is false.
  const kinds = new Set<InstanceKind | undefined>()
  for (const { kind } of instances) kinds.add(kind)
  return {
    hasReport: kinds.has('document'),
    hasVideo: kinds.has('video'),
    hasEcg: kinds.has('waveform'),
    hasSr: kinds.has('report'),
    hasPr: kinds.has('presentationState'),
    hasKo: kinds.has('keyObject'),
    hasPhases: hasPhases(index),
  }
}
