/** What plays, and repeats, from an image on: the film that it belongs to, or else the images around it. */
import { getInstanceFrameCount } from '#shared/images/instance-predicates.ts'
import type { InstanceRecord } from '#shared/images/instance-record.ts'
import { takesSlices } from '#shared/geometry/slices/slice-groups.ts'
import { remember } from '#shared/remember.ts'
import type { StackFrame } from '../loading/stack-frames.ts'

/** The images of a stack that play as one film. `first` is counted from 0. */
type Clip = { readonly first: number; readonly total: number }

/** Whether the file is a film, such as a heartbeat or a run of contrast medium. Of slices, a file may hold many as well. */
export const isFilm = (instance: InstanceRecord): boolean => getInstanceFrameCount(instance) > 1 && !takesSlices(instance)

/** The clip of each image. */
export const clipsOf = remember((frames: readonly Pick<StackFrame, 'instance'>[]): readonly Clip[] => {
  const clips: Clip[] = []
  for (let first = 0; first < frames.length; first = clips.length) {
    const { instance } = frames[first]!
    const belongs = isFilm(instance) ? (other: InstanceRecord) => other === instance : (other: InstanceRecord) => !isFilm(other)
    let total = 1
    while (first + total < frames.length && belongs(frames[first + total]!.instance)) total++
    const clip = { first, total }
    for (let index = 0; index < total; index++) clips.push(clip)
  }
  return clips
})
