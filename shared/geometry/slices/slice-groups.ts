/** Which images of a series are slices of one volume, and which are pictures of their own, such as radiographs. */
import type { InstanceRecord } from '../../images/instance-record.ts'
import { RECORDS_PER_STEP, type Steps } from '../../steps.ts'
import type { InstancePlane } from '../planes.ts'
import { dot } from '../vectors.ts'
import { SAME_DIRECTION_COSINE, SAME_POSITION_MM } from './slice-limits.ts'
import { getInstancePlane } from './slice-plane.ts'

/** They take slices, also where a file does not say where its image lies. */
const SLICING_MODALITIES: ReadonlySet<string> = new Set(['CT', 'MR', 'PT'])

export const takesSlices = ({ modality = '' }: InstanceRecord): boolean => SLICING_MODALITIES.has(modality.toUpperCase())

type Group = { readonly plane: InstancePlane | undefined; readonly images: InstanceRecord[]; isVolume: boolean }

const isParallel = (a: InstancePlane | undefined, b: InstancePlane | undefined) =>
  a && b ? dot(a.normal, b.normal) >= SAME_DIRECTION_COSINE : a === b

const isBehind = (a: InstancePlane, b: InstancePlane) => Math.abs(dot(a.ipp, a.normal) - dot(b.ipp, a.normal)) >= SAME_POSITION_MM

/**
 * The images in groups of slices that lie behind each other, all in the given order. An overview that was taken before the
 * slices lies in another direction, so it is a group of its own, as is each radiograph and each film.
 */
export function* groupSlices(instances: readonly InstanceRecord[]): Steps<readonly (readonly InstanceRecord[])[]> {
  const groups: Group[] = []
  let last: Group | undefined
  for (const [index, image] of instances.entries()) {
    if (index % RECORDS_PER_STEP === 0) yield
    const plane = getInstancePlane(image)
    const isSlice = takesSlices(image)
    const belongsTo = (group: Group | undefined) => group !== undefined && (isSlice || plane !== undefined) && isParallel(plane, group.plane)
    // As a rule an image lies like the one before, of which there may be a hundred thousand.
    const group: Group = belongsTo(last) ? last! : (groups.find(belongsTo) ?? { plane, images: [], isVolume: isSlice })
    if (group.images.length === 0) groups.push(group)
    group.images.push(image)
    // Some programs write the same made-up position into every radiograph.
    group.isVolume ||= plane !== undefined && isBehind(plane, group.plane!)
    last = group
  }
  return groups.flatMap(({ images, isVolume }) => (isVolume ? [images] : images.map((image) => [image])))
}
