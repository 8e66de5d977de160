/** Tells how the images of two series lie to each other. */
import { getLinkedScrollEligibility } from '#shared/studies/linked-scroll-eligibility.ts'
import { planesParallel } from '#shared/geometry/planes.ts'
import { getInstancePlane, hasValidPlaneGeometry } from '#shared/geometry/slices/slice-plane.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { remember } from '#shared/remember.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'

/** The different directions at right angles to the images. Most series have one, but a localizer has up to three. */
const directionsOf = remember(({ instances }: IndexSeries): readonly Vector3[] => {
  const normals: Vector3[] = []
  let before: readonly number[] | undefined
  for (const image of singleFrames(instances)) {
    const orientation = image.imageOrientationPatient
    if (before?.every((value, at) => value === orientation?.[at]) || !hasValidPlaneGeometry(image)) continue
    before = orientation
    const { normal } = getInstancePlane(image)!
    if (!normals.some((known) => planesParallel(known, normal))) normals.push(normal)
  }
  return normals
})

const shareSpace = (a: IndexSeries, b: IndexSeries) =>
  getLinkedScrollEligibility(singleFrames(a.instances), singleFrames(b.instances), a.seriesInstanceUID, b.seriesInstanceUID).ok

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
