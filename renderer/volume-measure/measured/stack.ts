/** The images of a series in their order, as far as measuring on them needs to know them. */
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
  /** In mm: from row to row, then from column to column. Without it nothing on the image is measured. */
  readonly pixelSpacing?: readonly [number, number]
}

export type Stack = {
  readonly images: readonly StackImage[]
  /** 0-based places in the stack. It grows and is put in order while a series is read. */
  readonly indices: ReadonlyMap<ImageUid, number>
  /** From slice to slice; absent while it cannot be told. */
  readonly spacingMm?: number
  /** Of each slice, from the first one on; absent where they follow each other evenly. */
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
 * Put together when somebody measures, and the same for the same images. While more may be found, nothing is measured
 * between those that are there.
 */
export const stackOf = (instances: readonly InstanceRecord[], isWhole = true): Stack => (isWhole ? wholeStackOf : growingStackOf)(instances)

export const imageOf = ({ images, indices }: Stack, uid: ImageUid): StackImage | undefined => images[indices.get(uid) ?? -1]
