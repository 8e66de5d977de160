/** The order in which a series shows its images. */
import type { InstanceRecord } from './instance-record.ts'
import { compareNumbers, compareTexts } from './record-order.ts'

/** Planes closer than about five degrees count as parallel. */
const PARALLEL_COSINE = 0.996

type Plane = { readonly position: number; readonly normal: readonly [number, number, number] }

function planeOf(instance: InstanceRecord): Plane | undefined {
  const position = instance.imagePositionPatient
  const orientation = instance.imageOrientationPatient
  if (!position || !orientation) return undefined
  const [rx, ry, rz, cx, cy, cz] = orientation
  const x = ry * cz - rz * cy
  const y = rz * cx - rx * cz
  const z = rx * cy - ry * cx
  const length = Math.sqrt(x * x + y * y + z * z)
  if (!(length > 1e-6)) return undefined
  const normal = [x / length, y / length, z / length] as const
  return { normal, position: position[0] * normal[0] + position[1] * normal[1] + position[2] * normal[2] }
}

/** Where the image lies along the normal of its plane, in mm. */
function sliceSortValue(instance: InstanceRecord): number | undefined {
  return planeOf(instance)?.position
}

/**
 * Every image's place along the common normal. Nothing when one has none or the planes are not parallel, as in a
 * localizer of three directions: their positions say nothing about each other.
 */
export function slicePositions(instances: readonly InstanceRecord[]): number[] | undefined {
  const positions: number[] = []
  let first: Plane | undefined
  for (const instance of instances) {
    const plane = planeOf(instance)
    if (!plane) return undefined
    first ??= plane
    const [x, y, z] = plane.normal
    if (x * first.normal[0] + y * first.normal[1] + z * first.normal[2] < PARALLEL_COSINE) return undefined
    positions.push(plane.position)
  }
  return positions
}

export function sortInstances(instances: readonly InstanceRecord[]): readonly InstanceRecord[] {
  const positions = slicePositions(instances)
  const placed = instances.map((instance, index) => ({ instance, position: positions?.[index] }))
  placed.sort(
    (left, right) =>
      compareNumbers(left.position, right.position) ||
      compareNumbers(left.instance.instanceNumber, right.instance.instanceNumber) ||
      compareNumbers(left.instance.sliceLocation, right.instance.sliceLocation) ||
      compareNumbers(left.instance.directoryRecordOrder, right.instance.directoryRecordOrder) ||
      compareTexts(left.instance.filePath, right.instance.filePath),
  )
  return orientByInstanceNumber(placed.map(({ instance }) => instance))
}

/** The list, or its reverse when its instance numbers run against its positions. */
export function orientByInstanceNumber(instances: readonly InstanceRecord[]): readonly InstanceRecord[] {
  let rising = 0
  let lastNumber: number | undefined
  let lastPosition: number | undefined
  for (const instance of instances) {
    const number = instance.instanceNumber
    const position = number === undefined ? undefined : sliceSortValue(instance)
    if (position !== undefined && lastPosition !== undefined && position !== lastPosition) {
      rising += Math.sign((number as number) - (lastNumber as number))
    }
    lastNumber = number
    lastPosition = position
  }
  return rising < 0 ? instances.toReversed() : instances
}
