/** Finds what cine plays: the film on screen, or the next one after a still image beside films, or else all slices. */
import { sharesFile } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { takesSlices } from '#shared/geometry/slices/slice-groups.ts'
import { remember } from '#shared/remember.ts'
import type { SeriesLoad } from '../loading/series-load.ts'
import type { StackFrame } from '../loading/stack-frames.ts'

/** Images that follow each other in the stack and are played together. `first` counts from 0. */
type Clip = { readonly first: number; readonly total: number }

/** Whether the file is a film, such as one of a beating heart. A file with many frames may also hold the slices of a volume. */
export const isFilm = (instance: InstanceRecord): boolean => sharesFile(instance) && !takesSlices(instance)

/** A long film may be cut into several files, which have one number. */
function isSameFilm(one: InstanceRecord, other: InstanceRecord): boolean {
  const areParts = [one, other].every(({ numberInConcatenation }) => numberInConcatenation !== undefined)
  return one.filePath === other.filePath || (areParts && one.instanceNumber === other.instanceNumber)
}

/** Answers a list with the clip of each frame. */
export const clipsOf = remember((frames: readonly Pick<StackFrame, 'instance'>[]): readonly Clip[] => {
  const clips: Clip[] = []
  for (let first = 0; first < frames.length; first = clips.length) {
    const { instance } = frames[first]!
    const belongs = isFilm(instance) ? (other: InstanceRecord) => isSameFilm(instance, other) : (other: InstanceRecord) => !isFilm(other)
    let total = 1
    while (first + total < frames.length && belongs(frames[first + total]!.instance)) total++
    const clip = { first, total }
    for (let index = 0; index < total; index++) clips.push(clip)
  }
  return clips
})

/**
 * The slices that are played together with this one, counted from 1. Images that cannot be shown are not among them: a film that was
 * copied in part begins anew after its last image.
 */
export function slicesPlayedWith(slice: number, { frames, broken }: Pick<SeriesLoad, 'frames' | 'broken'>): readonly number[] {
  const clips = clipsOf(frames)
  const { first, total } = [...clips.slice(slice - 1), ...clips].find((clip) => isFilm(frames[clip.first]!.instance)) ?? { first: 0, total: frames.length }
  return Array.from({ length: total }, (_, at) => first + at + 1).filter((each) => !broken.has(frames[each - 1]!.imageId))
}
