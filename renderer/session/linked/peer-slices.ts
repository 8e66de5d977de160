/** Finds the slice of one series that belongs to a slice or a point of another, and tells how two series lie to each other. */
import { getLinkedScrollEligibility } from '#shared/studies/linked-scroll-eligibility.ts'
import { displayableIndexForStackImageIndex, findNearestStackImageIndex, findNearestStackImageIndexForPatientPoint } from '#shared/geometry/slices/nearest-slice.ts'
import { planesParallel } from '#shared/geometry/planes.ts'
import { getInstancePlane, hasValidPlaneGeometry } from '#shared/geometry/slices/slice-plane.ts'
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { remember } from '#shared/remember.ts'
import { getSeriesFrameCount } from '#shared/studies/series-queries.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'

/** The different directions at right angles to the images. Most series have one, but a localizer has up to three. */
const directionsOf = remember(({ instances }: IndexSeries): readonly Vector3[] => {
  const normals: Vector3[] = []
  let before: readonly number[] | undefined
  for (const image of instances) {
    const orientation = image.imageOrientationPatient
    if (before?.every((value, at) => value === orientation?.[at]) || !hasValidPlaneGeometry(image)) continue
    before = orientation
    const { normal } = getInstancePlane(image)!
    if (!normals.some((known) => planesParallel(known, normal))) normals.push(normal)
  }
  return normals
})

const shareSpace = (a: IndexSeries, b: IndexSeries) =>
  getLinkedScrollEligibility(a.instances, b.instances, a.seriesInstanceUID, b.seriesInstanceUID).ok

type Relation = 'parallel' | 'crossing'

function compare(a: IndexSeries, b: IndexSeries): readonly Relation[] {
  if (!shareSpace(a, b)) return []
  const found = directionsOf(a).flatMap((one) => directionsOf(b).map((other) => (planesParallel(one, other) ? 'parallel' : 'crossing')))
  return [...new Set(found)]
}

/** This is asked with each slice that the user scrolls, so answers are remembered. A series that changes is a new object. */
const relations = remember((a: IndexSeries) => remember((b: IndexSeries) => compare(a, b)))

/** Whether there are parallel and crossing images in the two series. Empty if their positions cannot be compared. */
export const relationsOf = (a: IndexSeries, b: IndexSeries): readonly Relation[] => relations(a)(b)

/**
 * Answers the slice of `peer` that is nearest to this slice of `source`. If their positions cannot be compared, it is the
 * slice with the same number. Slices count from 0.
 */
export function sliceBeside(source: IndexSeries, slice: number, peer: IndexSeries): number {
  const image = pickDisplayableInstances(source.instances)[displayableIndexForStackImageIndex(source.instances, slice)]
  const plane = image && hasValidPlaneGeometry(image) ? getInstancePlane(image) : undefined
  const isBeside = plane && relationsOf(source, peer).length > 0 && directionsOf(peer).some((normal) => planesParallel(normal, plane.normal))
  if (isBeside) return findNearestStackImageIndex(peer.instances, plane.ipp, plane.normal)
  return Math.min(slice, getSeriesFrameCount(peer) - 1)
}

/** Answers the slice of `peer` that is nearest to a point in `source`, counted from 0. Undefined if positions cannot be compared. */
export function sliceThrough(source: IndexSeries, point: Vector3, peer: IndexSeries): number | undefined {
  return relationsOf(source, peer).length > 0 ? findNearestStackImageIndexForPatientPoint(peer.instances, point) : undefined
}
