/** Converts the drawing of a lesion into what the study's file stores, and back. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { outlinesOf, regionsOf } from '../../../workers/lesions/drawing/stored-outlines.ts'
import { NOTHING_DRAWN, type LesionDrawing, type Line } from '../../lesions/index.ts'
import { sliceVolumeOf } from '../measured/lesion-figures.ts'
import { imageOf, type Stack } from '../measured/stack.ts'
import { growthOf } from '../measured/threshold-params.ts'
import { imagesOfSaved } from './saved-images.ts'

type SavedDrawing = Pick<VolumeResultRecord, 'outlines' | 'abcLines' | 'abcSlices'>

/** The stored form of outlines, in the order of the images. */
export function savedOutlines({ regions }: LesionDrawing, { indices }: Stack): Pick<SavedDrawing, 'outlines'> {
  const index = (uid: string) => indices.get(uid) ?? Infinity
  return { outlines: outlinesOf(new Map([...regions].toSorted(([a], [b]) => index(a) - index(b)))) }
}

/** The stored form of the two diameters and the marked slices. */
export function savedLines({ lines, marks: { first, last } }: LesionDrawing): SavedDrawing {
  const abcLines = (['a', 'b'] as const).flatMap((axis) => {
    const line = lines[axis]
    return line ? [{ axis, sopInstanceUID: line.image, p1: line.from, p2: line.to }] : []
  })
  return { outlines: [], abcLines, ...(first && last && { abcSlices: { firstSop: first, lastSop: last } }) }
}

/** Answers undefined while one of the images is missing. A part of a lesion would be measured as if it were the whole. */
export function drawingOfSaved(record: Pick<VolumeResultRecord, 'method' | 'threshold'> & SavedDrawing, stack: Stack): LesionDrawing | undefined {
  const images = imagesOfSaved(record).map((uid) => imageOf(stack, uid))
  if (images.includes(undefined)) return undefined
  if (record.method !== 'abc') {
    const regions = regionsOf(record.outlines, images[0] ?? { rows: 0, columns: 0 })
    return { ...NOTHING_DRAWN, regions, isAssisted: true, ...(record.threshold && { grownBy: growthOf(record.threshold, stack) }) }
  }
  const { abcLines = [], abcSlices } = record
  const lines = Object.fromEntries(abcLines.map(({ axis, sopInstanceUID: image, p1: from, p2: to }) => [axis, { image, from, to } satisfies Line]))
  return { ...NOTHING_DRAWN, lines, marks: abcSlices ? { first: abcSlices.firstSop, last: abcSlices.lastSop } : {} }
}

/**
 * Finds out by the saved volume whether slices between outlines were counted. Answers undefined if that made no difference, or
 * if the volume was not known yet.
 */
export function interpolatedWhenSaved({ volumeCm3 }: Pick<VolumeResultRecord, 'volumeCm3'>, drawing: LesionDrawing, stack: Stack): boolean | undefined {
  const [without, withThem] = [false, true].map((interpolates) => sliceVolumeOf({ drawing, interpolates }, stack)?.volumeCm3 ?? 0) as [number, number]
  return without === withThem || volumeCm3 === 0 ? undefined : Math.abs(withThem - volumeCm3) < Math.abs(without - volumeCm3)
}
