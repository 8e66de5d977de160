/** Which slice of another series belongs beside the one on screen, and which series have to do with each other at all. */
import { getLinkedScrollEligibility } from '#shared/geometry/linked-scroll.ts'
import { displayableIndexForStackImageIndex, findNearestStackImageIndex, findNearestStackImageIndexForPatientPoint } from '#shared/geometry/nearest-slice.ts'
import { getInstancePlane, hasValidPlaneGeometry, planesParallel, type InstancePlane } from '#shared/geometry/slice-plane.ts'
import { pickDisplayableInstances } from '#shared/instance-predicates.ts'
import type { Vector3 } from '#shared/instance-record.ts'
import { remember } from '#shared/remember.ts'
import { getSeriesFrameCount } from '#shared/series-queries.ts'
import type { IndexSeries } from '#shared/study-index.ts'

/** One that stands for all: the slices of a series rarely differ in direction. */
function representativePlane({ instances }: IndexSeries): InstancePlane | undefined {
  const placed = instances.find(hasValidPlaneGeometry)
  return placed && getInstancePlane(placed)
}

const shareSpace = (a: IndexSeries, b: IndexSeries) =>
  getLinkedScrollEligibility(a.instances, b.instances, a.seriesInstanceUID, b.seriesInstanceUID).ok

type Relation = 'parallel' | 'crossing' | undefined

function compare(a: IndexSeries, b: IndexSeries): Relation {
  const [planeA, planeB] = [representativePlane(a), representativePlane(b)]
  if (!planeA || !planeB || !shareSpace(a, b)) return undefined
  return planesParallel(planeA.normal, planeB.normal) ? 'parallel' : 'crossing'
}

/** Asked with each slice that is linked. Series that change are new records. */
const relationsOf = remember((a: IndexSeries) => remember((b: IndexSeries) => compare(a, b)))

/** Nothing when their places cannot be compared. */
export const relationOf = (a: IndexSeries, b: IndexSeries): Relation => relationsOf(a)(b)

/** 0-based. The slice at the same place, or where there is none to compare, the one with the same number. */
export function sliceBeside(source: IndexSeries, slice: number, peer: IndexSeries): number {
  const image = pickDisplayableInstances(source.instances)[displayableIndexForStackImageIndex(source.instances, slice)]
  const plane = image && hasValidPlaneGeometry(image) ? getInstancePlane(image) : undefined
  if (plane && relationOf(source, peer) === 'parallel') return findNearestStackImageIndex(peer.instances, plane.ipp, plane.normal)
  return Math.min(slice, getSeriesFrameCount(peer) - 1)
}

/** 0-based. Nothing where the point means nothing. */
export function sliceThrough(source: IndexSeries, point: Vector3, peer: IndexSeries): number | undefined {
  return relationOf(source, peer) && findNearestStackImageIndexForPatientPoint(peer.instances, point)
}
