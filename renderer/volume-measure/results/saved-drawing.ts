/** Converts the drawing of a lesion into what the study's file stores, and back. */
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import { MAX_STORED_OUTLINES } from '#shared/settings/limits.ts'
import { isAlike, isOrgan, regionsOf, type StoredPiece } from '../../../workers/lesions/drawing/stored-outlines.ts'
import type { Region } from '../../../workers/lesions/region.ts'
import { runJob } from '../../../workers/lesions/run/run-job.ts'
import { NOT_KNOWN, NOTHING_DRAWN, type LesionDrawing, type Line } from '../../lesions/index.ts'
import { sliceVolumeOf } from '../measured/lesion-figures.ts'
import { imageOf, type Stack } from '../measured/stack.ts'
import { growthOf } from '../measured/threshold-params.ts'
import { imagesOfSaved } from './saved-images.ts'

type SavedDrawing = Pick<VolumeResultRecord, 'outlines' | 'grownOn' | 'abcLines' | 'abcSlices'>

/**
 * What the file has of regions that were saved, or read from their lines. These are not quite exact, so they are written again as they are,
 * or the region would change a little each time.
 */
const stored = new WeakMap<Region, readonly StoredPiece[]>()

export const savedGrowth = ({ grownOn }: LesionDrawing): Pick<SavedDrawing, 'grownOn'> => (grownOn ? { grownOn: [...grownOn] } : {})

/** The stored form of outlines, in the order of the images. */
export async function savedOutlines(drawing: LesionDrawing, { indices, images }: Stack): Promise<Pick<SavedDrawing, 'outlines' | 'grownOn'>> {
  const { regions } = drawing
  const index = (uid: string) => indices.get(uid) ?? Infinity
  const most = Math.max(1, Math.floor(MAX_STORED_OUTLINES / regions.size))
  const missing = [...regions.values()].filter((region) => (stored.get(region)?.length ?? Infinity) > most)
  const pieces = missing.length > 0 ? await runJob('toStore', { regions: missing, most, image: images[0]!, isRough: isOrgan(regions.values()) }) : []
  missing.forEach((region, at) => stored.set(region, pieces[at]!))
  const sorted = [...regions].toSorted(([a], [b]) => index(a) - index(b))
  const outlines = sorted.flatMap(([sopInstanceUID, region]) => stored.get(region)!.map((piece) => ({ sopInstanceUID, ...piece })))
  return { outlines, ...savedGrowth(drawing) }
}

/** The stored form of the two diameters and the marked slices. */
export function savedLines({ lines, marks: { first, last } }: LesionDrawing): SavedDrawing {
  const abcLines = (['a', 'b'] as const).flatMap((axis) => {
    const line = lines[axis]
    return line ? [{ axis, sopInstanceUID: line.image, p1: line.from, p2: line.to }] : []
  })
  return { outlines: [], abcLines, ...(first && last && { abcSlices: { firstSop: first, lastSop: last } }) }
}

/** An older file does not tell which slices were rubbed out, but its volume does: then all between the outlines were. */
function gapsInOlder(record: Pick<VolumeResultRecord, 'volumeCm3'>, drawing: LesionDrawing, stack: Stack): readonly string[] {
  if (interpolatedWhenSaved(record, drawing, stack) !== false) return []
  const slices = [...drawing.regions.keys()].flatMap((uid) => stack.indices.get(uid) ?? [])
  return stack.images.slice(Math.min(...slices), Math.max(...slices)).map(({ uid }) => uid)
}

/** Answers undefined while one of the images is missing. A part of a lesion would be measured as if it were the whole. */
export function drawingOfSaved(record: Pick<VolumeResultRecord, 'method' | 'threshold' | 'volumeCm3'> & SavedDrawing, stack: Stack): LesionDrawing | undefined {
  const images = imagesOfSaved(record).map((uid) => imageOf(stack, uid))
  if (images.includes(undefined)) return undefined
  if (record.method !== 'abc') {
    const regions = regionsOf(record.outlines, images[0] ?? { rows: 0, columns: 0 })
    const inLines = new Set(record.outlines.flatMap(({ sopInstanceUID, brushMaskRle }) => (brushMaskRle ? [] : sopInstanceUID)))
    for (const { sopInstanceUID, ...piece } of record.outlines) {
      const region = inLines.has(sopInstanceUID) && regions.get(sopInstanceUID)
      if (region) stored.set(region, [...(stored.get(region) ?? []), piece])
    }
    // All outlines of a lesion that has grown count as grown, so that "Reset" removes them and growing anew leaves nothing that had leaked.
    const drawing = { ...NOTHING_DRAWN, regions, ...(record.method === 'auto' && { kept: NOT_KNOWN }) }
    const { threshold } = record
    if (!threshold && !record.grownOn) return drawing
    const grownOn = new Set(record.grownOn ?? [...regions.keys(), ...gapsInOlder(record, drawing, stack)])
    return { ...drawing, ...(threshold && { grownBy: growthOf(threshold, stack, regions.size) }), grownOn }
  }
  const { abcLines = [], abcSlices } = record
  const lines = Object.fromEntries(abcLines.map(({ axis, sopInstanceUID: image, p1: from, p2: to }) => [axis, { image, from, to } satisfies Line]))
  return { ...NOTHING_DRAWN, lines, marks: abcSlices ? { first: abcSlices.firstSop, last: abcSlices.lastSop } : {} }
}

/**
 * Whether both records have the same drawing. The file has large outlines not quite as they were drawn, but their volume is that of the drawing,
 * which any correction changes.
 */
export function isSameDrawing(record: VolumeResultRecord, other: VolumeResultRecord, stack: Stack): boolean {
  const [one, two] = record.volumeCm3 === other.volumeCm3 ? [record, other].map((each) => drawingOfSaved(each, stack)) : []
  if (!one || !two || one.regions.size !== two.regions.size) return false
  return JSON.stringify(savedLines(one)) === JSON.stringify(savedLines(two))
    && [...one.regions].every(([uid, region]) => two.regions.has(uid) && isAlike(region, two.regions.get(uid)!))
}

/**
 * Finds out by the saved volume whether slices between outlines were counted. Answers undefined if that made no difference, or
 * if the volume was not known yet.
 */
export function interpolatedWhenSaved({ volumeCm3 }: Pick<VolumeResultRecord, 'volumeCm3'>, drawing: LesionDrawing, stack: Stack): boolean | undefined {
  const [without, withThem] = [false, true].map((interpolates) => sliceVolumeOf({ drawing, interpolates }, stack)?.volumeCm3 ?? 0) as [number, number]
  return without === withThem || volumeCm3 === 0 ? undefined : Math.abs(withThem - volumeCm3) < Math.abs(without - volumeCm3)
}
