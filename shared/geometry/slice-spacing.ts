/** How the slices of a series lie behind each other, in mm along their normal. */
import { getInstanceFrameCount } from '../images/instance-predicates.ts'
import type { InstanceRecord } from '../images/instance-record.ts'
import { remember, rememberSteps } from '../remember.ts'
import { sliceSortValue } from '../images/slice-order.ts'
import { RECORDS_PER_STEP, type Steps } from '../steps.ts'

/**
 * Two positions closer than this, in mm, count as one. Two orientations that differ by less in every number count as
 * the same.
 */
export const IOP_EPSILON = 0.0001
const REPEATED_WITHIN_MM = 0.1
/** How far a gap may differ from the usual one, as a share of it. */
const UNEVEN_GAP = 0.1

const isSingleFrame = (instance: InstanceRecord) => getInstanceFrameCount(instance) === 1

const singleFramesOf = (instances: readonly InstanceRecord[]) => (instances.every(isSingleFrame) ? instances : instances.filter(isSingleFrame))

/** The positions of the slices along their normal, in ascending order. */
export const positionsOf = rememberSteps(function* (instances: readonly InstanceRecord[]): Steps<readonly number[]> {
  const positions: number[] = []
  for (const [index, instance] of instances.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    const position = sliceSortValue(instance)
    if (Number.isFinite(position)) positions.push(position!)
  }
  yield
  return positions.toSorted((a, b) => a - b)
})

const gapsBetween = remember((sorted: readonly number[]) => sorted.slice(1).map((position, index) => position - sorted[index]!))

/** Of an even count of numbers, the upper one of the two in the middle. */
const medianOf = (numbers: readonly number[]) => numbers.toSorted((a, b) => a - b)[Math.floor(numbers.length / 2)]

/**
 * False where the images lie at a single position. True while fewer than half of them state one, since headers may
 * still be missing.
 */
export function hasDerivableSliceSpacing(instances: readonly InstanceRecord[]): boolean {
  const positions = positionsOf(instances)
  if (positions.length < 2 || gapsBetween(positions).some((gap) => gap > IOP_EPSILON)) return true
  return positions.length < instances.length / 2
}

/** Only files of a single frame are compared, since frames that share a file do not have their positions in the record. */
export function hasRepeatedSlicePositions(instances: readonly InstanceRecord[]): boolean {
  const rounded = positionsOf(singleFramesOf(instances)).map((position) => Math.round(position / REPEATED_WITHIN_MM))
  return new Set(rounded).size < rounded.length
}

export function hasUniformSliceSpacing(instances: readonly InstanceRecord[]): boolean {
  const positions = positionsOf(instances)
  if (!instances.every(isSingleFrame) || positions.length < 3 || positions.length < instances.length / 2) return true
  return usualGap(positions) <= IOP_EPSILON || areEvenlySpaced(positions)
}

const usualGap = (sorted: readonly number[]) => medianOf(gapsBetween(sorted)) ?? 0

/** The positions must be sorted. Two equal ones make them uneven. */
export function areEvenlySpaced(positions: readonly number[]): boolean {
  const usual = usualGap(positions)
  return usual > IOP_EPSILON && gapsBetween(positions).every((gap) => Math.abs(gap - usual) <= UNEVEN_GAP * usual)
}

/** The usual gap between the positions, or else the slice thickness that the file states. */
export function typicalSliceSpacingMm(instances: readonly InstanceRecord[]): number | undefined {
  const positions = positionsOf(singleFramesOf(instances))
  const usual = positions.length < 3 ? undefined : medianOf(gapsBetween(positions).filter((gap) => gap > IOP_EPSILON))
  return usual ?? instances.find(({ sliceThickness = 0 }) => sliceThickness > 0)?.sliceThickness
}
