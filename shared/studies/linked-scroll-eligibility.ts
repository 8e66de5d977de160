/** Whether two series may scroll together by their positions in the patient. */
import type { InstanceRecord } from '../images/instance-record.ts'
import { hasValidPlaneGeometry } from '../geometry/slices/slice-plane.ts'
import { mayShareSpace, spacesOf } from './space.ts'

type LinkedScrollEligibility =
  | { readonly ok: true; readonly tier: 'same_for' }
  | { readonly ok: false; readonly tier: 'missing_geometry'; readonly reason: 'missing_ipp_iop' }
  | { readonly ok: false; readonly tier: 'misaligned'; readonly reason: 'different_for' }

/** Compares positions and frames of reference only. Whether the planes are parallel is a question for `planesParallel`. */
export function getLinkedScrollEligibility(
  a: readonly InstanceRecord[],
  b: readonly InstanceRecord[],
  seriesUidA?: string,
  seriesUidB?: string,
): LinkedScrollEligibility {
  if (seriesUidA && seriesUidA === seriesUidB) return { ok: true, tier: 'same_for' }
  if (![a, b].every((instances) => instances.some(hasValidPlaneGeometry))) {
    return { ok: false, tier: 'missing_geometry', reason: 'missing_ipp_iop' }
  }
  const isComparable = spacesOf(a).some((one) => spacesOf(b).some((other) => mayShareSpace(one, other)))
  return isComparable ? { ok: true, tier: 'same_for' } : { ok: false, tier: 'misaligned', reason: 'different_for' }
}
