/** How the slices of a series lie behind each other, in mm along their normal. */
import { getInstanceFrameCount } from '../../images/instance-predicates.ts'
import type { InstanceRecord } from '../../images/instance-record.ts'
import { remember, rememberSteps } from '../../remember.ts'
import { RECORDS_PER_STEP, type Steps } from '../../steps.ts'
import { middleItem } from '../median.ts'
import { ROUNDING_MM, SAME_POSITION_MM, SPACING_MARGIN_MM, UNEVEN_GAP } from './slice-limits.ts'
import { getInstancePlane } from './slice-plane.ts'
import { dot, type Vector3 } from '../vectors.ts'

/**
 * Images taken over and over at one place, as for a film of it, bear the same position to the last digit. This, in mm,
 * only allows for the rounding of our own arithmetic.
 */
const COPIED_POSITION_MM = 0.0001
/** The width of the steps into which positions are rounded to find those that two acquisitions took almost alike. */
const REPEATED_STEP_MM = 0.1

const isSingleFrame = (instance: InstanceRecord) => getInstanceFrameCount(instance) === 1

const singleFramesOf = (instances: readonly InstanceRecord[]) => (instances.every(isSingleFrame) ? instances : instances.filter(isSingleFrame))

/** The positions of the slices in ascending order, along the normal of the first one. */
export const positionsOf = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<readonly number[]> {
  const positions: number[] = []
  let normal: Vector3 | undefined
  for (const [index, instance] of instances.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    const plane = getInstancePlane(instance)
    normal ??= plane?.normal
    const position = plane && dot(plane.ipp, normal!)
    if (Number.isFinite(position)) positions.push(position!)
  }
  yield
  return positions.toSorted((a, b) => a - b)
})

export const gapsBetween = remember((sorted: readonly number[]) => sorted.slice(1).map((position, index) => position - sorted[index]!))

/**
 * False where the images lie at a single position. True while fewer than half of them state one, since headers may
 * still be missing.
 */
export function hasDerivableSliceSpacing(instances: readonly InstanceRecord[]): boolean {
  const positions = positionsOf(instances)
  if (positions.length < 2 || gapsBetween(positions).some((gap) => gap > COPIED_POSITION_MM)) return true
  return positions.length < instances.length / 2
}

/** Only files of a single frame are compared, since frames that share a file do not have their positions in the record. */
export function hasRepeatedSlicePositions(instances: readonly InstanceRecord[]): boolean {
  const positions = positionsOf(singleFramesOf(instances))
  if (gapsBetween(positions).some((gap) => gap < SAME_POSITION_MM)) return true
  // Slices that follow each other evenly are no repetitions, however thin they are. Of two slices nobody can tell.
  if (positions.length > 2 && areEvenlySpaced(positions)) return false
  const rounded = positions.map((position) => Math.round(position / REPEATED_STEP_MM))
  return new Set(rounded).size < rounded.length
}

export function hasUniformSliceSpacing(instances: readonly InstanceRecord[]): boolean {
  const positions = positionsOf(instances)
  if (!instances.every(isSingleFrame) || positions.length < 3 || positions.length < instances.length / 2) return true
  return areEvenlySpaced(positions)
}

/** The gap in the middle when all are sorted by their width. Where a position is repeated there is none. */
const usualGap = (positions: readonly number[]) =>
  middleItem(gapsBetween(positions).filter((gap) => gap >= SAME_POSITION_MM).toSorted((a, b) => a - b))

export const isLikeUsualGap = (gap: number, usual: number): boolean => Math.abs(gap - usual) <= UNEVEN_GAP * usual + SPACING_MARGIN_MM

const isOnOneDecimal = (position: number) => Math.abs(position * 10 - Math.round(position * 10)) < 1e-6

/**
 * The distance from slice to slice where positions were rounded to one decimal and the slices are evenly spaced all the same.
 * Slices 0.625 mm apart then have gaps of 0.6 and 0.7 mm, and only the mean gap is true. The positions must be sorted.
 */
export function spacingBeforeRounding(positions: readonly number[]): number | undefined {
  const first = positions[0] ?? NaN
  const spacing = (positions.at(-1)! - first) / (positions.length - 1)
  const isInPlace = (position: number, index: number) => Math.abs(position - first - index * spacing) <= ROUNDING_MM
  // A thin slice that is missing or repeated would hardly move the others.
  const isNeighbour = (gap: number) => Math.abs(gap - spacing) < spacing / 2
  const isEven = spacing >= SAME_POSITION_MM && gapsBetween(positions).every(isNeighbour) && positions.every(isInPlace)
  return isEven && positions.every(isOnOneDecimal) ? spacing : undefined
}

/** Whether a volume can be made of slices at these positions, which must be sorted. Two equal ones make them uneven. */
export function areEvenlySpaced(positions: readonly number[]): boolean {
  const usual = usualGap(positions)
  if (usual === undefined) return false
  return gapsBetween(positions).every((gap) => isLikeUsualGap(gap, usual)) || spacingBeforeRounding(positions) !== undefined
}

/**
 * Where slices at equal distances lie among those that were taken, counted in these: 2.5 is halfway from the third to the
 * fourth. The first and the last one stay. Undefined where the distances are equal already, but for the rounding of the
 * positions, which must be sorted.
 */
export function placesOfEvenSlices(positions: readonly number[]): readonly number[] | undefined {
  const last = positions.length - 1
  const spacing = (positions[last]! - positions[0]!) / last
  const wanted = positions.map((_, index) => positions[0]! + index * spacing)
  if (positions.every((position, index) => Math.abs(position - wanted[index]!) <= ROUNDING_MM)) return undefined
  let next = 1
  return wanted.map((height) => {
    while (next < last && positions[next]! < height) next++
    const [below, above] = [positions[next - 1]!, positions[next]!]
    return next - 1 + Math.min(1, (height - below) / (above - below || 1))
  })
}

/** The usual distance between neighbouring slices, or else the slice thickness that the file states. */
export function typicalSliceSpacingMm(instances: readonly InstanceRecord[]): number | undefined {
  const positions = positionsOf(singleFramesOf(instances))
  const usual = positions.length < 3 ? undefined : (spacingBeforeRounding(positions) ?? usualGap(positions))
  return usual ?? instances.find(({ sliceThickness = 0 }) => sliceThickness > 0)?.sliceThickness
}
