/** The order in which a series shows its images. */
import type { InstanceRecord } from '../../images/instance-record.ts'
import { compareNumbers, compareTexts } from '../../images/record-order.ts'
import { RECORDS_PER_STEP, sortInSteps, type Steps } from '../../steps.ts'
import { SAME_DIRECTION_COSINE, SAME_POSITION_MM } from './slice-limits.ts'
import { getInstancePlane } from './slice-plane.ts'
import { dot, type Vector3 } from '../vectors.ts'

/** The images of each position, in display order. */
export type ImagesByPosition = readonly (readonly InstanceRecord[])[]

/**
 * Sorts images by position. Images whose positions cannot be compared all stand together, by their numbers. Of several
 * images at one position the lower number comes first, whichever way the positions run.
 */
export function* orderByPosition(instances: readonly InstanceRecord[]): Steps<ImagesByPosition> {
  const placed = (yield* groupByPosition(instances)) ?? [instances]
  yield
  const groups: (readonly InstanceRecord[])[] = []
  for (const group of placed) {
    groups.push(group.length > 1 ? yield* sortInSteps(group, compareAtPosition) : group)
  }
  yield
  return isCountedBackwards(groups) ? groups.toReversed() : groups
}

const frameOf = ({ frames }: InstanceRecord): number | undefined => frames?.[0]?.frame

/** The order in which the images were numbered. All parts of an image that was cut into several files have one number. */
const compareCounted = (left: InstanceRecord, right: InstanceRecord): number =>
  compareNumbers(left.instanceNumber, right.instanceNumber) ||
  compareNumbers(left.numberInConcatenation, right.numberInConcatenation) ||
  (left.filePath === right.filePath ? compareNumbers(frameOf(left), frameOf(right)) : 0)

function compareAtPosition(left: InstanceRecord, right: InstanceRecord): number {
  return (
    compareCounted(left, right) ||
    compareNumbers(left.sliceLocation, right.sliceLocation) ||
    compareNumbers(left.directoryRecordOrder, right.directoryRecordOrder) ||
    compareTexts(left.filePath, right.filePath)
  )
}

type Placed = { readonly instance: InstanceRecord; readonly position: number }

function* groupByPosition(instances: readonly InstanceRecord[]): Steps<InstanceRecord[][] | undefined> {
  const images = yield* placeImages(instances)
  if (!images) return undefined
  const placed = yield* sortInSteps(images, (left, right) => left.position - right.position)
  yield
  const groups: InstanceRecord[][] = []
  let start = Number.NEGATIVE_INFINITY
  for (const { instance, position } of placed) {
    if (position - start < SAME_POSITION_MM) groups.at(-1)?.push(instance)
    else {
      groups.push([instance])
      start = position
    }
  }
  return groups
}

/**
 * Measures the position of every image along their common normal, in mm. Answers undefined when an image has no
 * position or the planes are not parallel: positions in a localizer of three directions say nothing about each other.
 */
function* placeImages(instances: readonly InstanceRecord[]): Steps<Placed[] | undefined> {
  const placed: Placed[] = []
  let common: Vector3 | undefined
  for (const instance of instances) {
    const plane = getInstancePlane(instance)
    common ??= plane?.normal
    if (!plane || !common || dot(plane.normal, common) < SAME_DIRECTION_COSINE) return undefined
    placed.push({ instance, position: dot(plane.ipp, common) })
    if (placed.length % RECORDS_PER_STEP === 0) yield
  }
  return placed
}

/**
 * Whether the image numbers run against the positions. Only images of the same rank tell: the first image of a second
 * echo has a higher number than the last one of the first echo, wherever it lies.
 */
function isCountedBackwards(groups: ImagesByPosition): boolean {
  let rising = 0
  let before: readonly InstanceRecord[] = []
  for (const group of groups) {
    for (let rank = 0; rank < group.length && rank < before.length; rank++) {
      const [image, imageBefore] = [group[rank]!, before[rank]!]
      const areNumbered = image.instanceNumber !== undefined && imageBefore.instanceNumber !== undefined
      if (!areNumbered && image.filePath !== imageBefore.filePath) continue
      rising += Math.sign(compareCounted(image, imageBefore))
    }
    before = group
  }
  const [first, last] = [groups[0]?.[0], groups.at(-1)?.[0]]
  // A scanner that takes every second slice first goes as often back as forth, so that only the ends of the file tell.
  const endsTell = rising === 0 && first?.frames !== undefined && first.filePath === last?.filePath
  return rising < 0 || (endsTell && compareCounted(last, first) < 0)
}
