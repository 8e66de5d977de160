/** The images of a series in their order, with everything that measuring needs to know of them. */
import { pickDisplayableInstances } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { indexByUid } from '#shared/images/own-uids.ts'
import { remember } from '#shared/remember.ts'
import type { ImageUid } from '../../lesions/index.ts'
import { analyzeSliceSpacing } from './spacing-analysis.ts'
import { unevenPositionsOf } from './slice-heights.ts'

export type StackImage = {
  readonly uid: ImageUid
  readonly rows: number
  readonly columns: number
  /** The distance from row to row and from column to column, in mm. Without it nothing can be measured on the image. */
  readonly pixelSpacing?: readonly [number, number]
}

export type Stack = {
  readonly images: readonly StackImage[]
  /** The index of each image, from 0. It may change while images of the series are still being found. */
  readonly indices: ReadonlyMap<ImageUid, number>
  /** The distance from slice to slice. Absent while it is unknown. */
  readonly spacingMm?: number
  /** The distance of each slice from the first one. Absent if the slices lie evenly. */
  readonly positionsMm?: readonly number[]
}

const isKnown = (spacing: InstanceRecord['pixelSpacing']) => spacing?.every((mm) => mm > 0 && Number.isFinite(mm)) === true

const imagesOf = remember((instances: readonly InstanceRecord[]): readonly StackImage[] =>
  pickDisplayableInstances(instances).map(({ sopInstanceUID = '', rows = 0, columns = 0, pixelSpacing }) =>
    ({ uid: sopInstanceUID, rows, columns, ...(isKnown(pixelSpacing) && { pixelSpacing: pixelSpacing! }) })))

const spacingOf = (instances: readonly InstanceRecord[]): number | undefined => {
  const analysis = analyzeSliceSpacing(instances)
  return analysis.ok ? analysis.spacingMm : undefined
}

const positionsOf = remember((instances: readonly InstanceRecord[]) => {
  const spacingMm = spacingOf(instances)
  return spacingMm ? unevenPositionsOf(instances, spacingMm) : undefined
})

const stackWith = (isWhole: boolean) => remember((instances: readonly InstanceRecord[]): Stack => ({
  get images() {
    return imagesOf(instances)
  },
  get indices() {
    return indexByUid(pickDisplayableInstances(instances))
  },
  get spacingMm() {
    return isWhole ? spacingOf(instances) : undefined
  },
  get positionsMm() {
    return isWhole ? positionsOf(instances) : undefined
  },
}))

const wholeStackOf = stackWith(true)
const growingStackOf = stackWith(false)

/**
 * Answers the stack of these images, and the same object for the same images. While more images may be found, the stack
 * has no distances, since they would be wrong.
 */
export const stackOf = (instances: readonly InstanceRecord[], isWhole = true): Stack => (isWhole ? wholeStackOf : growingStackOf)(instances)

export const imageOf = ({ images, indices }: Stack, uid: ImageUid): StackImage | undefined => images[indices.get(uid) ?? -1]
