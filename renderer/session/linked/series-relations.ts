/** Tells how the images in two cells lie to each other. */
import { getLinkedScrollEligibility } from '#shared/studies/linked-scroll-eligibility.ts'
import { liesAlike, planesParallel } from '#shared/geometry/planes.ts'
import { getInstancePlane, hasValidPlaneGeometry } from '#shared/geometry/slices/slice-plane.ts'
import type { Vector3 } from '#shared/geometry/vectors.ts'
import { singleFrames } from '#shared/images/single-frames.ts'
import { remember } from '#shared/remember.ts'
import type { IndexSeries } from '#shared/studies/study-index.ts'
import type { Plane } from '../../imaging/index.ts'
import type { Cell } from '../../viewer/index.ts'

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

/** This is asked with each slice that the user scrolls, so answers are remembered. A series that changes is a new object. */
const eligibilityOf = remember((a: IndexSeries) => remember((b: IndexSeries) =>
  getLinkedScrollEligibility(singleFrames(a.instances), singleFrames(b.instances), a.seriesInstanceUID, b.seriesInstanceUID)))

/** The direction at right angles to each plane that a cell can rebuild from its series. */
const REBUILT: Readonly<Record<Plane, Vector3>> = { axial: [0, 0, 1], sagittal: [1, 0, 0], coronal: [0, 1, 0] }

function directionsIn({ listed, reformat }: CellInView): readonly Vector3[] {
  const { plane } = reformat.state.getState()
  return plane ? [REBUILT[plane]] : directionsOf(listed.getState().series)
}

/** Planes that are slightly turned against each other lie alike, and cross as well. */
type Relation = 'alike' | 'crossing'
type CellInView = Pick<Cell, 'listed' | 'reformat'>

/** Whether the positions in the two cells can be compared. `tier` tells the log why, or why not. */
export const eligibilityIn = (a: CellInView, b: CellInView) => eligibilityOf(a.listed.getState().series)(b.listed.getState().series)

/** Whether there are images in the two cells that lie alike, and such that cross. Images of different days cross nowhere that is known. */
export function relationsOf(a: CellInView, b: CellInView): readonly Relation[] {
  const isComparable = eligibilityIn(a, b).ok
  const found = directionsIn(a).flatMap((one) => directionsIn(b).flatMap((other): Relation[] =>
    [...(liesAlike(one, other) ? ['alike' as const] : []), ...(isComparable && !planesParallel(one, other) ? ['crossing' as const] : [])]))
  return [...new Set(found)]
}

/** Whether the cell has images that lie much like a plane with this normal, be it behind a rebuilt plane. */
export const hasImagesLike = (cell: CellInView, normal: Vector3): boolean =>
  [...directionsIn(cell), ...directionsOf(cell.listed.getState().series)].some((own) => liesAlike(own, normal))

/** Whether the cell can scroll through such images. Of a localizer often only one lies like them, and goes nowhere with the others. */
export function canScrollLike(cell: CellInView, normal: Vector3): boolean {
  // This is known at once, and would otherwise go through all images of each series that crosses.
  if (!hasImagesLike(cell, normal)) return false
  let found = 0
  return cell.reformat.state.getState().plane !== null || singleFrames(cell.listed.getState().series.instances).some(
    (image) => hasValidPlaneGeometry(image) && liesAlike(getInstancePlane(image)!.normal, normal) && ++found > 1)
}
