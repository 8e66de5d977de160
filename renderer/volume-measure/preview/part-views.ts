/** Groups the parts of a lesion for the list below its 3-D view: small bits are one entry together. */
import type { LesionPart } from '../../../workers/lesions/body/parts.ts'
import { MOST_PARTS_SHOWN, SMALL_BIT_SHARE } from '../measured/lesion-limits.ts'
import { VOLUME_RESULT_COLORS } from '../../lesions/index.ts'

export type PartView = {
  /** A single part, or several small bits together. */
  readonly parts: readonly LesionPart[]
  readonly areBits: boolean
  readonly color: string
}

const BITS_COLOR = 'rgb(148, 163, 184)'

/** Answers nothing for a lesion in one piece. The largest part comes first and keeps the colour of the lesion. */
export function partViewsOf(parts: readonly LesionPart[], color: string): readonly PartView[] {
  const [largest] = parts
  if (!largest || parts.length < 2) return []
  const colors = [color, ...VOLUME_RESULT_COLORS.filter((each) => each !== color)]
  const isBit = ({ voxels }: LesionPart, index: number) => index >= MOST_PARTS_SHOWN || voxels < largest.voxels * SMALL_BIT_SHARE
  const bits = parts.filter(isBit)
  const single = bits.length > 1 ? parts.filter((part) => !bits.includes(part)) : parts
  return [
    ...single.map((part, index): PartView => ({ parts: [part], areBits: false, color: colors[index % colors.length]! })),
    ...(bits.length > 1 ? [{ parts: bits, areBits: true, color: BITS_COLOR }] : []),
  ]
}
