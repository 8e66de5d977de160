/** Files of several frames as one record for each frame, for whoever asks where images lie or how they follow each other. */
import { remember } from '../remember.ts'
import type { InstanceRecord } from './instance-record.ts'

type WithFrames = Pick<InstanceRecord, 'frames'>

const hasSeveral = ({ frames = [] }: WithFrames): boolean => frames.length > 1

function framesOf(file: WithFrames): readonly WithFrames[] {
  if (!hasSeveral(file)) return [file]
  return file.frames!.map((own) => {
    const { frame: _, ...place } = own
    return { ...file, ...place, frames: [own] }
  })
}

const known = remember((images: readonly WithFrames[]) => (images.some(hasSeveral) ? images.flatMap(framesOf) : images))

/** Files whose frames have no places of their own, such as films, stay as they are. So does a list without other files. */
export const singleFrames = <Image extends WithFrames>(images: readonly Image[]): readonly Image[] => known(images) as readonly Image[]

/** Makes records of files again, of frames that are in order. A file has several records where frames of others lie between its own. */
export function gatherFrames(images: readonly InstanceRecord[], files: readonly InstanceRecord[]): InstanceRecord[] {
  const byPath = new Map(files.map((file) => [file.filePath, file]))
  const gathered: InstanceRecord[] = []
  for (let start = 0, end = 0; start < images.length; start = end) {
    const first = images[start]!
    while (end < images.length && images[end]!.filePath === first.filePath) end++
    const file = byPath.get(first.filePath)!
    const frames = images.slice(start, end).flatMap((image) => image.frames ?? [])
    const isWhole = frames.length === (file.frames?.length ?? 0) && frames.every((frame, index) => frame === file.frames![index])
    gathered.push(isWhole ? file : frames.length === 1 ? first : { ...file, frames })
  }
  return gathered
}
