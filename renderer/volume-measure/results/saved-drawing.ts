/** What the study's file keeps of the drawing of a lesion, and how it comes back. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { outlinesOf, regionsOf } from '../../../workers/lesions/drawing/stored-outlines.ts'
import { NOTHING_DRAWN, type LesionDrawing, type Line } from '../../lesions/index.ts'
import { imageOf, type Stack } from '../measured/stack.ts'
import { imagesOfSaved } from './saved-images.ts'

type SavedDrawing = Pick<VolumeResultRecord, 'outlines' | 'abcLines' | 'abcSlices'>

/** For a lesion that was outlined. */
export function savedOutlines({ regions }: LesionDrawing, { indices }: Stack): Pick<SavedDrawing, 'outlines'> {
  const index = (uid: string) => indices.get(uid) ?? Infinity
  return { outlines: outlinesOf(new Map([...regions].toSorted(([a], [b]) => index(a) - index(b)))) }
}

/** For one that was measured by its diameters. */
export function savedLines({ lines, marks: { first, last } }: LesionDrawing): SavedDrawing {
  const abcLines = (['a', 'b'] as const).flatMap((axis) => {
    const line = lines[axis]
    return line ? [{ axis, sopInstanceUID: line.image, p1: line.from, p2: line.to }] : []
  })
  return { outlines: [], abcLines, ...(first && last && { abcSlices: { firstSop: first, lastSop: last } }) }
}

/** Nothing while one of its images is missing: a part of a lesion would measure as if it were all of it. */
export function drawingOfSaved(record: Pick<VolumeResultRecord, 'method'> & SavedDrawing, stack: Stack): LesionDrawing | undefined {
  const images = imagesOfSaved(record).map((uid) => imageOf(stack, uid))
  if (images.includes(undefined)) return undefined
  if (record.method !== 'abc') return { ...NOTHING_DRAWN, regions: regionsOf(record.outlines, images[0] ?? { rows: 0, columns: 0 }) }
  const { abcLines = [], abcSlices } = record
  const lines = Object.fromEntries(abcLines.map(({ axis, sopInstanceUID: image, p1: from, p2: to }) => [axis, { image, from, to } satisfies Line]))
  return { ...NOTHING_DRAWN, lines, marks: abcSlices ? { first: abcSlices.firstSop, last: abcSlices.lastSop } : {} }
}
