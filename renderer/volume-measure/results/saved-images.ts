/** Finds the images of a saved lesion in the series that is open. They are answered as indices, from 0. */
import { areaWithin } from '#shared/geometry/polygon.ts'
import type { VolumeResultRecord } from '#shared/lesions/volume-records.ts'
import type { ImageUid } from '../../lesions/index.ts'

type Saved = Pick<VolumeResultRecord, 'method' | 'abcSlices' | 'abcLines' | 'outlines'>
type Images = readonly ImageUid[]

export const namesImages = ({ method, abcSlices, abcLines = [], outlines }: Saved): boolean =>
  method === 'abc' ? abcSlices !== undefined || abcLines.length > 0 : outlines.length > 0

/** All images that a saved lesion is drawn or marked on. */
export const imagesOfSaved = ({ method, abcSlices, abcLines = [], outlines }: Saved): Images =>
  method === 'abc'
    ? [...(abcSlices ? [abcSlices.firstSop, abcSlices.lastSop] : []), ...abcLines.map(({ sopInstanceUID }) => sopInstanceUID)]
    : outlines.map(({ sopInstanceUID }) => sopInstanceUID)

function indicesOf(uids: Images, images: Images): number[] {
  const indices = new Set(uids.map((uid) => images.indexOf(uid)))
  return [...indices].filter((index) => index >= 0).toSorted((a, b) => a - b)
}

export function middleIndex(record: Saved, images: Images): number | undefined {
  const { method, abcSlices, abcLines = [], outlines } = record
  if (method !== 'abc') {
    const indices = indicesOf(outlines.map(({ sopInstanceUID }) => sopInstanceUID), images)
    return indices[Math.floor((indices.length - 1) / 2)]
  }
  const line = abcLines.find(({ axis }) => axis === 'a') ?? abcLines[0]
  const index = line ? images.indexOf(line.sopInstanceUID) : -1
  if (index >= 0) return index
  const indices = indicesOf(abcSlices ? [abcSlices.firstSop, abcSlices.lastSop] : [], images)
  return indices.length === 0 ? undefined : Math.round((indices[0]! + indices.at(-1)!) / 2)
}

/** The image on which the lesion covers the largest area. */
export function bestIndex(record: Saved, images: Images): number | undefined {
  const areas = new Map<ImageUid, number>()
  for (const { sopInstanceUID: uid, outer } of record.outlines) {
    if (outer.length >= 3 && images.includes(uid)) areas.set(uid, (areas.get(uid) ?? 0) + areaWithin(outer))
  }
  const [best] = [...areas].toSorted(([, a], [, b]) => b - a)
  return record.method === 'abc' || !best ? middleIndex(record, images) : images.indexOf(best[0])
}
